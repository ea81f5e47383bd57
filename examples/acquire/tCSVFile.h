#pragma once

#include <string>

#include "kvhostp/hostTypes.h"

// Scans as lines of text: the number of the scan, then one value for each channel. A file takes its place,
// that of an older one too, when it is complete. Throws std::system_error when it can't be written.
class tCSVFile {
  public:
    tCSVFile(const std::string& path, u32 channels);  // "-": standard output
    ~tCSVFile();
    tCSVFile(const tCSVFile&) = delete;
    tCSVFile& operator=(const tCSVFile&) = delete;

    void write(const f64* volts, u32 scans);  // with six decimals
    void write(const i16* codes, u32 scans);
    void complete();

  private:
    template <class Sample, class... Format>
    void writeScans(const Sample* samples, u32 scans, Format... format);
    void flush();
    [[noreturn]] void refuse() const;  // with the reason in errno

    const std::string name_;
    const u32 channels_;
    std::string place_;      // where the file belongs; empty when it is written in place
    std::string temporary_;  // where it grows up
    int file_ = 1;
    std::string text_;  // not yet written
    u64 scan_ = 0;
};
