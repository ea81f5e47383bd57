/*
 * Turns samples into port values and back. The reader and the writer walk the same port list, and
 * each port takes its width in bytes from the sample, so list order and widths define the layout.
 * The input stream sits on top of a readable supervisor such as the reader and repeats its
 * single-sample read. Settings come first, then link finds the supervisors, and linkResource must
 * succeed before data can flow.
 */
#include "kvdigrp/digitalStreams.h"

#include <algorithm>

namespace nKvDigR100 {

using nKvDiag100::tStatus2;
using nKvDigP100::iImmedDigPrim;

namespace {

constexpr u32 kBitsPerByte = 8;

template <class T, class Object>
T* castOrRaise(Object* object, tStatus2& status) {
    // A status that holds an error already makes the result null even if the class is right, so
    // callers need to test only the pointer.
    T* const found = nKvBroker100::castTo<T>(object);
    if (found == nullptr)
        raise(status, kStatusWrongClass);
    return status.code >= 0 ? found : nullptr;
}

}  // namespace

void tImmedDigStreamSettings::setPorts(const std::vector<tImmedDigPort>& ports, tStatus2& status) {
    tryAllocate(&status.code, [&] { ports_ = ports; });
}

void tImmedDigStreamSettings::set(u32 tImmedDigPort::* field, u32 value, tStatus2& status) {
    // An empty list gets a default port first, because front() needs an element.
    if (ports_.empty())
        tryAllocate(&status.code, [&] { ports_.emplace_back(); });
    if (status.code >= 0)
        ports_.front().*field = value;
}

// ---- Reader and writer

// Ports that the old settings had too keep their links; the others have none until the next link.
void tImmedDigPortsSup::deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) {
    const auto* const block = castOrRaise<const tImmedDigStreamSettings>(&settings, status);
    if (block == nullptr)
        return;
    const std::vector<tImmedDigPort>& ports = block->getPorts();
    // A port value is a u32: a width above 4 would shift by 32 bits or more, which is undefined.
    const auto fits = [](const tImmedDigPort& port) {
        return port.rawDataWidth >= 1 && port.rawDataWidth <= sizeof(u32);
    };
    if (ports.empty() || !std::ranges::all_of(ports, fits))
        return raise(status, kStatusInconsistent);
    // The new list is built aside, so a refused block or a failed reservation leaves the old ports
    // in use.
    std::vector<tPort> next;
    if (!tryAllocate(&status.code, [&] { next.reserve(ports.size()); }))
        return;
    for (const tImmedDigPort& port : ports) {
        const auto known = std::ranges::find(ports_, port.immedPrimitiveID, &tPort::immedPrimitiveID);
        next.push_back({port, known != ports_.end() ? known->supervisor : nullptr});
    }
    ports_ = std::move(next);
}

void tImmedDigPortsSup::link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) {
    for (tPort& port : ports_)
        port.supervisor =
            castOrRaise<iImmedDigPrimSup>(map.getPrimitiveSupervisor(port.immedPrimitiveID, status), status);
    // One missing supervisor clears the links of all ports, also those kept from an earlier link.
    undoOnError(status, [this](tStatus2& own) { unlink(own); });
}

void tImmedDigPortsSup::unlink(tStatus2&) {
    for (tPort& port : ports_)
        port.supervisor = nullptr;
}

void tImmedDigPortsSup::linkResource(tStatus2& status) {
    // Set before the loop because getPrimitive answers null without it. The loop only tests that
    // each port has a primitive now; none is kept, and an error takes the flag back.
    isLinked_ = true;
    for (const tPort& port : ports_)
        getPrimitive(port, status);
    isLinked_ = status.code >= 0;
}

iImmedDigPrim* tImmedDigPortsSup::getPrimitive(const tPort& port, tStatus2& status) const {
    iImmedDigPrim* const primitive =
        isLinked_ && port.supervisor != nullptr ? port.supervisor->getImmedDigPrim(status) : nullptr;
    // A null result thus comes with an error in the status; one that was there before stays.
    if (primitive == nullptr)
        raise(status, kStatusNoLinePrimitive);
    return primitive;
}

nKvDigP100::iDigReadablePrim* tImmedDigReaderSup::getReadablePrim(tStatus2& status) {
    return status.code >= 0 ? this : nullptr;
}

u32 tImmedDigReaderSup::read(u32 mask, u32 byteCount, void* buffer, tStatus2& status) {
    u32 stored = 0;
    for (const tPort& port : ports_) {
        u32 value = 0;
        // The caller's mask applies to each port alike, on top of the port's own.
        if (iImmedDigPrim* const primitive = getPrimitive(port, status))
            primitive->read(port.lineMask & mask, value, status);
        if (status.code < 0)
            return 0;
        // Ports of widths 1 and 2 with values 0xA5 and 0x1234 store A5 34 12 and answer 3. When
        // byteCount is used up, further ports are still read but their bytes are dropped.
        for (u32 byte = 0; byte < port.rawDataWidth && stored < byteCount; ++byte)
            static_cast<u8*>(buffer)[stored++] = static_cast<u8>(value >> kBitsPerByte * byte);
    }
    return stored;
}

nKvStream100::iOutputStream* tImmedDigWriterSup::getOutputStream(tStatus2& status) {
    return status.code >= 0 ? this : nullptr;
}

u32 tImmedDigWriterSup::write(u32 samples, u32, const void* buffer, u32, tStatus2& status) {
    const u8* next = static_cast<const u8*>(buffer);
    for (u32 done = 0; done < samples; ++done) {
        for (const tPort& port : ports_) {
            u32 value = 0;
            for (u32 byte = 0; byte < port.rawDataWidth; ++byte)
                value |= u32{*next++} << kBitsPerByte * byte;
            if (iImmedDigPrim* const primitive = getPrimitive(port, status))
                primitive->write(port.lineMask, value, status);
        }
        // Tested once per sample, so the answer leaves out the failed sample, though some of its
        // ports may have been written.
        if (status.code < 0)
            return done;
    }
    return samples;
}

u32 tImmedDigWriterSup::getSampleSizeInBytes() {
    u32 bytes = 0;
    for (const tPort& port : ports_)
        bytes += port.rawDataWidth;
    return bytes;
}

// ---- The input stream

void tDigInputStreamSup::deploy(const nKvRt100::iPrimitiveSettings& settings, tStatus2& status) {
    if (const auto* const block = castOrRaise<const tDigStreamSettings>(&settings, status))
        settings_ = *block;
}

void tDigInputStreamSup::link(nKvRt100::iPrimitiveSupervisorMap& map, tStatus2& status) {
    supervisor_ = castOrRaise<iDigReadablePrimSup>(
        map.getPrimitiveSupervisor(settings_.getReaderPrimitiveID(), status), status);
}

void tDigInputStreamSup::linkResource(tStatus2& status) {
    if (supervisor_ == nullptr)
        return raise(status, kStatusNoLinePrimitive);
    // Kept until unlinkResource, unlike the line primitives, since a supervisor answers the same
    // object for its whole life.
    reader_ = supervisor_->getReadablePrim(status);
}

nKvStream100::iInputStream* tDigInputStreamSup::getInputStream(tStatus2& status) {
    return status.code >= 0 ? this : nullptr;
}

u32 tDigInputStreamSup::read(u32 samples, u32, void* buffer, const u8* mask,
                             nKvStream100::iTimingListener* listener, tStatus2& status) {
    if (reader_ == nullptr) {
        raise(status, kStatusNoLinePrimitive);
        return 0;
    }
    // Taken once, before the first sample, and only if somebody listens.
    const tHostTimeAbsolute time = listener != nullptr ? tHostSysInfo::getTime() : tHostTimeAbsolute();
    const u32 width = settings_.getRawDataWidth();
    u32 done = 0;
    for (u8* sample = static_cast<u8*>(buffer); done < samples; ++done, sample += width) {
        // Asks for all lines; tImmedDigReaderSup narrows this to the mask of each port.
        const u32 stored = reader_->read(nKvDigP100::kAllLines, width, sample, status);
        if (status.code < 0)
            break;
        // With a width of 4 and 3 bytes stored, byte 3 becomes 0 and not what the buffer held
        // before.
        std::fill(sample + stored, sample + width, u8{0});
        for (u32 byte = 0; mask != nullptr && byte < width; ++byte)
            sample[byte] &= mask[byte];
    }
    // A read that breaks off later still tells the time, as long as one sample is complete.
    if (done != 0)
        nKvStream100::tellTiming(listener, time, {}, status);
    return done;
}

}  // namespace nKvDigR100
