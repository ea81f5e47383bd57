/*
 * Keeps three running figures per channel in place of the samples, so a long record takes no more
 * memory than a short one.
 */
#pragma once

#include <algorithm>
#include <cmath>
#include <vector>

#include "kvhostp/hostTypes.h"

// Minimum, mean and maximum of each channel, in volts or in codes.
class tTable {
  public:
    tTable(u32 channels, bool isRaw) : channels_(channels), isRaw_(isRaw) {}

    template <class Sample>
    void add(const Sample* samples, u32 scans) {
        for (u32 n = 0; n < scans; ++n) {
            // Samples lie scan by scan: ai0, ai1, ai0, ai1 for two channels.
            for (tChannel& channel : channels_) {
                const f64 sample = *samples++;
                channel.minimum = std::min(channel.minimum, sample);
                channel.maximum = std::max(channel.maximum, sample);
                channel.sum += sample;
            }
        }
        scans_ += scans;
    }
    void print() const;

  private:
    struct tChannel {
        // Infinities, so that the first sample replaces both.
        f64 minimum = HUGE_VAL, maximum = -HUGE_VAL, sum = 0;
    };
    std::vector<tChannel> channels_;
    const bool isRaw_;
    u64 scans_ = 0;
};
