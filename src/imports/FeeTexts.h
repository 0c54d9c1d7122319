// Texts for import protocols: fees that a list has changed, and fees that differ from the list.
#pragma once

#include "framework/formats/ReportValues.h"

inline QString FeeText(double fee) {
    return ZahlFeldToRptStr(fee, true, false);
}

// "H21: 20.00 -> 25.00"
inline QString FeeChangeText(const QString& name, double former, double fee) {
    return name + ": " + FeeText(former) + " -> " + FeeText(fee);
}

// "H21: 20.00 (25.00)": the fee that is kept, and the fee in the file
inline QString KeptFeeText(const QString& name, double fee, double inFile) {
    return name + ": " + FeeText(fee) + " (" + FeeText(inFile) + ')';
}
