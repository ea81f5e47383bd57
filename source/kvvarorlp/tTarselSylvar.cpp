/*
 * Instantiates the register map for tTarselSylvarChip with all its members.
 */
#include "kvvarorlp/tTarselSylvar.h"

template class nSylRLP100::tRegisterMap<nSylRLP100::nTarsel::tTarselSylvarChip>;
