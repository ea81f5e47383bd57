/*
 * Prints one line per channel; tReceiver::finish calls it only once a scan has come, as the mean
 * divides by the number of scans.
 */
#include "tTable.h"

#include <cstdio>

void tTable::print() const {
    std::fputs(isRaw_ ? "       minimum      mean   maximum\n" : "volts    minimum        mean     maximum\n",
               stdout);
    for (std::size_t i = 0; i < channels_.size(); ++i) {
        const tChannel& channel = channels_[i];
        std::printf(isRaw_ ? "ai%zu  %9.0f %9.1f %9.0f\n" : "ai%zu  %11.6f %11.6f %11.6f\n", i,
                    channel.minimum, channel.sum / static_cast<f64>(scans_), channel.maximum);
    }
    std::printf("\n");
}
