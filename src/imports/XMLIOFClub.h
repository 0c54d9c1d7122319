// Reads an IOF XML club list, version 3.0 or 2.0.3. Writes the clubs as lines in the layout of the
// exported list "Vereine": an empty field, the number, Abk, Ort, Nat, ClubOrt, Region, four free
// fields and three addresses.
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportIOFClub : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    TChildReader BeginList(const TTag& root) override;
    TChild ReadListChild(const TTag& tag);
    void WriteRecord();
};
