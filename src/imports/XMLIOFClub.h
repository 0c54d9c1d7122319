// Converts an IOF XML club list (3.0 or 2.0.3) to lines with the fields of ClubFeld
// (OLRptImportClubsBase.h).
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportIOFClub : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    TChildReader BeginListOrAbort(const TTag& root) override;
    TChild ReadListChild(const TTag& tag);
    void WriteRecord();
};
