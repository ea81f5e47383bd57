/*
 * Instantiates the register map for tTarselChip with all its members.
 */
#include "kvvarorlp/tTarsel.h"

template class nSylRLP100::tRegisterMap<nSylRLP100::nTarsel::tTarselChip>;
