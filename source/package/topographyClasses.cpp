/*
 * Builds the table of class rows for six topographies.
 */
#include "kvvaror/topographies/tTopography.h"
#include "package/classRows.h"

tClassRows registerTopographyClasses() {
    // The six classes share the name tTopography, so the namespace in each row is what tells them
    // apart.
    return tClassRows(new nKvBroker100::tClassImplementation[6]{
        KV_CLASS(nPCISylvar::tTopography),
        KV_CLASS(nPXISylvar::tTopography),
        KV_CLASS(nTarselSylvarPCI37Pin::tTopography),
        KV_CLASS(nTarselSylvarPXI37Pin::tTopography),
        KV_CLASS(nPCIeTarselSylvar::tTopography),
        KV_CLASS(nPXIeTarselSylvar::tTopography),
    });
}
