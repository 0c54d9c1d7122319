// Reads an IOF XML list of competitors, 3.0 or 2.0.3, into lines of the layout "AM0009a"
// (ArchivTeilnImport.h). Of several classes or clubs the first one counts: they stand in
// the order of preference.
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportIOFCompetitor : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    struct TCompetitor : TPerson {
        QString Rang, RangPunkte, KatNr, KatKurz, KatLang;
    };

    TChildren BeginList(const TTag& root) override;
    TChild InList(const TTag& tag);

    // IOF XML 3.0
    TChild InCompetitor(const TTag& tag);
    TElement ControlCard(const TTag& tag);
    TChild InOwnOrganisation(const TTag& tag);
    TChild InClass(const TTag& tag);

    // IOF XML 2.0.3
    TChild InCompetitorV2(const TTag& tag);
    TChild InOwnClub(const TTag& tag);
    TChild InCountry(const TTag& tag);
    TChild InRank(const TTag& tag);
    TChild InPreSelectedClass(const TTag& tag);

    void WriteRecord();

    TCompetitor Teilnehmer;
};
