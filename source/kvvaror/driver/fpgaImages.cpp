#include "kvvaror/driver/fpgaImages.h"

#include "kvvaror/access/driverControls.h"
#include "kvvaror/driver/tFileReader.h"

namespace nSylR100 {

using nKvDiag100::tStatus2;

namespace {

void downloadFile(nKvRt100::tDriverProxy& proxy, tImageKind kind, std::string_view fileName, u32* memorySize,
                  tStatus2& status) {
    tFileReader reader;
    const std::span<const u8> image = reader.read(fileName, tFileReader::kFPGAFolder, status);
    const auto length = static_cast<u32>(image.size());
    nKvRt100::tFixedSizeControlParameterBlock in(kImageHeaderSize + length, status), out(sizeof(u32), status);
    in.writeI32(kind, &status.code);
    in.writeU32(length, &status.code);
    in.writeBytes(image.data(), length, &status.code);
    proxy.control(kDriverDownload, &in, memorySize != nullptr ? &out : nullptr, status);
    if (memorySize != nullptr && status.code >= 0)
        *memorySize = out.readU32(&status.code);
}

}  // namespace

tMemorySizes getUsualMemorySizes(const nSylRLP100::tBoardDescriptor& descriptor) {
    const nSylRLP100::tAOCapabilityRecord* const output = descriptor.aoRecord;
    return {.ai = descriptor.aiRecord->fifo->sizeInBytes,
            .ao = output != nullptr ? output->sampleSizeInBytes * output->fifoSize : 0};
}

tMemorySizes downloadFPGAImages(nKvRt100::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                                tStatus2& status) {
    tMemorySizes sizes = getUsualMemorySizes(descriptor);
    if (descriptor.fpgaRecord != nullptr)
        downloadFile(proxy, kFirstFPGAImage, descriptor.fpgaRecord->fileName, nullptr, status);
    if (const nSylRLP100::tFPGAWindow* const input = descriptor.aiRecord->fifo->inputWindow) {
        if (!input->memoryDetectImageName.empty())
            downloadFile(proxy, kAIMemoryDetectImage, input->memoryDetectImageName, nullptr, status);
        downloadFile(proxy, kAIMainImage, input->image->fileName, &sizes.ai, status);
    }
    if (descriptor.aoRecord != nullptr && descriptor.aoRecord->outputWindow != nullptr) {
        const nSylRLP100::tFPGAWindow& output = *descriptor.aoRecord->outputWindow;
        downloadFile(proxy, kAOMemoryDetectImage, output.memoryDetectImageName, &sizes.ao, status);
        downloadFile(proxy, kAOMainImage, output.image->fileName, nullptr, status);
    }
    return sizes;
}

void reloadMainImages(nKvRt100::tDriverProxy& proxy, const nSylRLP100::tBoardDescriptor& descriptor,
                      tStatus2& status) {
    u32 aiMemory = 0;
    downloadFile(proxy, kAIMainImage, descriptor.aiRecord->fifo->inputWindow->image->fileName, &aiMemory,
                 status);
    downloadFile(proxy, kAOMainImage, descriptor.aoRecord->outputWindow->image->fileName, nullptr, status);
}

}  // namespace nSylR100
