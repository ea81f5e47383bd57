/*
 * Declares the supervisors through which a task reads and writes static lines. A common base
 * answers the steps that these have no use for, so the derived classes fill in only settings and
 * links. The reader and the writer share the port list and ask for the line primitive at each
 * access, while the input stream holds on to one reader between linkResource and unlinkResource.
 * Reader, writer and input stream each hand out themselves as the object to read from or write to.
 */
#pragma once

#include "kvdigrp/immediateDigital.h"

// How applications read and write static lines. Nothing here waits, and nothing is buffered.
namespace nKvDigR100 {

// Reserves nothing and has no control codes. What it links is there from linkResource to unlinkResource.
class tDigStreamSupBase : public virtual nKvRt100::iPrimitiveSupervisor {
  public:
    // First settings take the same way as later ones, so deploy must work on a fresh object too.
    void initialize(const nKvRt100::iPrimitiveSettings& settings, nKvRt100::iRuntimeFacade*,
                    nKvDiag100::tStatus2& status) final {
        deploy(settings, status);
    }
    void reserveResource(nKvDiag100::tStatus2&) final {}
    void releaseResource(nKvDiag100::tStatus2&) final {}
    void control(u32, nKvRt100::iControlParameterBlock*, nKvRt100::iControlParameterBlock*,
                 nKvDiag100::tStatus2& status) final {
        raise(status, kStatusNotSupported);
    }
    void requestCancel(nKvDiag100::tStatus2&) final {}
    void commitCancel(nKvDiag100::tStatus2&) final {}
};

// Stands on the static supervisors of the task's ports.
class tImmedDigPortsSup : public tDigStreamSupBase {
  public:
    void deploy(const nKvRt100::iPrimitiveSettings& settings, nKvDiag100::tStatus2& status) final;
    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) final;
    void linkResource(nKvDiag100::tStatus2& status) final;
    // The supervisors stay known, so linkResource can follow again without a new link.
    void unlinkResource(nKvDiag100::tStatus2&) final { isLinked_ = false; }
    void unlink(nKvDiag100::tStatus2& status) final;

  protected:
    // The supervisor is not owned; unlink only forgets it.
    struct tPort : tImmedDigPort {
        iImmedDigPrimSup* supervisor = nullptr;
    };

    // Asked for at each use: new settings may have made the port's supervisor give its lines back.
    nKvDigP100::iImmedDigPrim* getPrimitive(const tPort& port, nKvDiag100::tStatus2& status) const;

    // In the order of the bytes in a sample.
    std::vector<tPort> ports_;

  private:
    bool isLinked_ = false;
};

// The primitive is a private base, so other code gets at read only through getReadablePrim.
class tImmedDigReaderSup final : public tImmedDigPortsSup,
                                 public iDigReadablePrimSup,
                                 private nKvDigP100::iDigReadablePrim {
  public:
    nKvDigP100::iDigReadablePrim* getReadablePrim(nKvDiag100::tStatus2& status) override;

  private:
    u32 read(u32 mask, u32 byteCount, void* buffer, nKvDiag100::tStatus2& status) override;
};

class tImmedDigWriterSup final : public tImmedDigPortsSup,
                                 public nKvStream100::iOutputStreamPrimitiveSupervisor,
                                 public nKvStream100::iOutputStream {
  public:
    nKvStream100::iOutputStream* getOutputStream(nKvDiag100::tStatus2& status) override;
    // The buffer must hold samples times getSampleSizeInBytes() bytes. The timeout is ignored.
    u32 write(u32 samples, u32 timeout, const void* buffer, u32 reserved,
              nKvDiag100::tStatus2& status) override;
    u32 getSampleSizeInBytes() override;
};

class tDigInputStreamSup final : public tDigStreamSupBase,
                                 public nKvStream100::iInputStreamPrimitiveSupervisor,
                                 public nKvStream100::iInputStream {
  public:
    void deploy(const nKvRt100::iPrimitiveSettings& settings, nKvDiag100::tStatus2& status) override;
    void link(nKvRt100::iPrimitiveSupervisorMap& map, nKvDiag100::tStatus2& status) override;
    void linkResource(nKvDiag100::tStatus2& status) override;
    void unlinkResource(nKvDiag100::tStatus2&) override { reader_ = nullptr; }
    void unlink(nKvDiag100::tStatus2&) override { supervisor_ = nullptr; }

    nKvStream100::iInputStream* getInputStream(nKvDiag100::tStatus2& status) override;
    // Answers the number of complete samples. The mask may be null; otherwise it has one byte for
    // each byte of a sample and is applied to every sample.
    u32 read(u32 samples, u32 timeout, void* buffer, const u8* mask, nKvStream100::iTimingListener* listener,
             nKvDiag100::tStatus2& status) override;
    // Comes from the settings, not from the reader: if the reader stores fewer bytes, read fills
    // up with zeros.
    u32 getSampleSizeInBytes() override { return settings_.getRawDataWidth(); }

  private:
    tDigStreamSettings settings_;
    iDigReadablePrimSup* supervisor_ = nullptr;
    // Null outside linkResource and unlinkResource, which makes read fail with an error.
    nKvDigP100::iDigReadablePrim* reader_ = nullptr;
};

}  // namespace nKvDigR100
