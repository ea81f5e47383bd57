#include "kvdigrp/registerClasses.h"

#include "kvdigrp/digitalStreams.h"
#include "kvhostp/tPermanent.h"

namespace nKvDigR100 {

void registerClasses() {
    static const tPermanent<std::array<nKvBroker100::tClassImplementation, 8>> rows{{{
        KV_CLASS(nKvDigR100::tCNDXMaskedIdentifier),
        KV_CLASS(nKvDigR110::tImmedDigSettings),
        KV_CLASS(nKvDigR110::tImmedDigSup),
        KV_CLASS(nKvDigR100::tImmedDigStreamSettings),
        KV_CLASS(nKvDigR100::tImmedDigReaderSup),
        KV_CLASS(nKvDigR100::tImmedDigWriterSup),
        KV_CLASS(nKvDigR100::tDigStreamSettings),
        KV_CLASS(nKvDigR100::tDigInputStreamSup),
    }}};
}

}  // namespace nKvDigR100
