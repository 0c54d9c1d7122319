// Reads an IOF XML list of clubs, 3.0 or 2.0.3, into lines as the list "Vereine" exports them: an
// empty field, the number, Abk, Ort, Nat, ClubOrt, Region, four free fields and three addresses.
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
