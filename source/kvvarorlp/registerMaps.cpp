#include "kvvarorlp/tCDIO.h"
#include "kvvarorlp/tCtrPair.h"
#include "kvvarorlp/tMemMappedHSAO.h"
#include "kvvarorlp/tPellum.h"
#include "kvvarorlp/tQRT_Sylvar.h"
#include "kvvarorlp/tTarselSylvar.h"
#include "kvvarorlp/tVELT.h"

namespace nSylRLP100 {

template class tRegisterMap<nTarsel::tTarselSylvarChip>;
template class tRegisterMap<nQRT::tQRT_SylvarChip>;
template class tRegisterMap<nQRT::tCDIOChip>;
template class tRegisterMap<nQRT::tMemMappedHSAOChip>;
template class tRegisterMap<nQRT::tPellumInputChip>;
template class tRegisterMap<nQRT::tPellumOutputChip>;
template class tRegisterMap<nQRT::tPellumMemDetectChip>;
template class tRegisterMap<nVELT::tVELTChannelChip>;
template class tRegisterMap<nVELT::tVELTLocalChip>;
template class tRegisterMap<nKvVct100::tCtrPairChip>;

}  // namespace nSylRLP100
