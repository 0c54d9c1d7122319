// How protocols tell fees that a list of classes or entries changes, or has otherwise.
#pragma once

#include "framework/formats/ReportValues.h"

inline QString FeeText(double fee) {
    return ZahlFeldToRptStr(fee, true, false);
}

// "H21: 20.00 -> 25.00"
inline QString FeeChangeText(const QString& name, double former, double fee) {
    return name + ": " + FeeText(former) + " -> " + FeeText(fee);
}

// "H21: 20.00 (25.00)"
inline QString KeptFeeText(const QString& name, double fee, double inFile) {
    return name + ": " + FeeText(fee) + " (" + FeeText(inFile) + ')';
}
