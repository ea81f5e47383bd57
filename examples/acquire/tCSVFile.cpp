/*
 * Turns scans into CSV text and lets a regular file appear only when it is whole. The constructor
 * opens a temporary file beside the target and puts the heading into text_; each write appends
 * lines there and flushes them; complete closes the file and renames it into place. Without
 * complete, the destructor removes the temporary file and an older file stays as it was. Pipes,
 * devices and standard output are written directly.
 */
#include "tCSVFile.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <charconv>
#include <chrono>
#include <filesystem>
#include <utility>

namespace {

// A link stays a link, also when the file that it names is yet to come.
std::filesystem::path followLink(const std::filesystem::path& path) {
    std::error_code isNoLink;
    const std::filesystem::path target = std::filesystem::read_symlink(path, isNoLink);
    // A relative target counts from the link's own directory: out/a.csv that points to b.csv gives
    // out/b.csv, while an absolute target replaces the whole path.
    return isNoLink ? path : path.parent_path() / target;
}

}  // namespace

tCSVFile::tCSVFile(const std::string& path, u32 channels) : name_(path), channels_(channels) {
    if (path != "-") {
        struct stat present;
        const bool isPresent = stat(path.c_str(), &present) == 0;
        const bool isReplaceable = !isPresent || S_ISREG(present.st_mode);  // not a pipe or a device
        // The rename at the end needs rights to the directory only, so without this look a
        // write-protected file would be replaced.
        if (isPresent && access(path.c_str(), W_OK) != 0)
            refuse();
        if (isReplaceable) {
            std::error_code error;
            place_ = std::filesystem::weakly_canonical(followLink(path), error);
            if (error) {
                errno = error.value();
                refuse();
            }
            temporary_ = place_ + ".part" + std::to_string(getpid());
            unlink(temporary_.c_str());  // of an earlier process of this number that was killed
        }
        file_ = open(isReplaceable ? temporary_.c_str() : path.c_str(),
                     O_WRONLY | O_CLOEXEC | (isReplaceable ? O_CREAT | O_EXCL : 0), 0666);
        if (file_ < 0)
            refuse();
        if (isReplaceable && isPresent)
            fchmod(file_, present.st_mode);
    }
    text_ = "scan";
    for (u32 channel = 0; channel < channels; ++channel)
        text_ += ",ai" + std::to_string(channel);
    text_ += '\n';
}

tCSVFile::~tCSVFile() {
    if (file_ > 1)
        close(file_);
    if (!temporary_.empty())
        unlink(temporary_.c_str());
}

void tCSVFile::write(const f64* volts, u32 scans) {
    constexpr int kDecimals = 6;
    writeScans(volts, scans, std::chars_format::fixed, kDecimals);
}

void tCSVFile::write(const i16* codes, u32 scans) {
    writeScans(codes, scans);
}

template <class Sample, class... Format>
void tCSVFile::writeScans(const Sample* samples, u32 scans, Format... format) {
    // The longest double in fixed form has a sign, 309 digits, a point and 6 decimals, 317
    // characters in all.
    constexpr std::size_t kBlock = 1 << 16, kLongestNumber = 320;  // of a double, written out
    std::array<char, kLongestNumber> digits;
    const auto append = [&](auto... number) {
        text_.append(digits.data(), std::to_chars(digits.begin(), digits.end(), number...).ptr);
    };
    for (u32 n = 0; n < scans; ++n) {
        append(scan_++);
        for (u32 channel = 0; channel < channels_; ++channel) {
            text_ += ',';
            append(*samples++, format...);
        }
        text_ += '\n';
        if (text_.size() >= kBlock)
            flush();
    }
    flush();
}

// A signal ends the wait for a reader who has taken nothing for a second.
void tCSVFile::flush() {
    using tClock = std::chrono::steady_clock;
    constexpr std::chrono::seconds kPatience(1);
    tClock::time_point lastMove = tClock::now();
    for (std::size_t done = 0; done < text_.size();) {
        const ssize_t count = ::write(file_, text_.data() + done, text_.size() - done);
        // An interrupted write is tried again until a second has passed since the last progress;
        // then EINTR itself becomes the error that is thrown.
        if (count < 0 && (errno != EINTR || tClock::now() - lastMove > kPatience))
            refuse();
        if (count > 0) {
            done += static_cast<std::size_t>(count);
            lastMove = tClock::now();
        }
    }
    text_.clear();
}

void tCSVFile::complete() {
    flush();
    // Descriptor 1 means that nothing is left to close, so the destructor doesn't close the file
    // again when close or rename fails.
    if (file_ > 1 && close(std::exchange(file_, 1)) != 0)
        refuse();
    if (!temporary_.empty() && rename(temporary_.c_str(), place_.c_str()) != 0)
        refuse();
    temporary_.clear();
}

void tCSVFile::refuse() const {
    throw std::system_error(errno, std::generic_category(),
                            "can't write " + (name_ == "-" ? "to standard output" : name_));
}
