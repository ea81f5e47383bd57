// Numbers written to four digital lines, and read from the four that are wired to them.
#include <cstdio>

#include "acquisition/tBench.h"
#include "kvtaskp_task/task.h"

using namespace nKvAttributes;

int main() {
    nKvDiag100::tStatus2 status;
    nAcquisition::tBench bench("PXIe-R754", status);
    constexpr u32 kWires = 4;
    for (u32 line = 0; line < kWires; ++line)
        bench.getBoard().connect(nSimulation::tLines::kPort, line, nSimulation::tLines::kPort, line + kWires);

    // A channel's lines are one number, its first line the lowest bit.
    nKvExpert200::tTask output(u"", status), input(u"", status);
    output.createChannel(u"switches", u"Dev1/port0/line0:3", status);
    output.setAttribute(kChannelType, kDigitalOutput, status);
    input.createChannel(u"sensors", u"Dev1/port0/line4:7", status);
    input.setAttribute(kChannelType, kDigitalInput, status);

    constexpr u32 kTimeout = 1000;  // milliseconds
    for (const f64 written : {0b0001, 0b0010, 0b0100, 0b1000, 0b1101, 0b0000}) {
        f64 read = 0;
        output.write(&written, 1, kTimeout, status);
        if (input.read(&read, 1, kTimeout, status) == 1)
            std::printf("wrote %2.0f, read %2.0f\n", written, read);
    }
    input.stop(status);
    output.stop(status);
    return nAcquisition::toExitStatus(status);
}
