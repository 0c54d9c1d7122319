// Converts an IOF XML list of competitors (3.0 or 2.0.3) to lines of the layout "AM0009a"
// (ArchivTeilnImport.h). Reads only a runner's first class and club, since they are in the order of
// preference.
#pragma once

#include "imports/XMLImportIOF.h"

class TXMLImportIOFCompetitor : public TXMLImportIOF {
public:
    using TXMLImportIOF::TXMLImportIOF;

private:
    struct TCompetitor : TPerson {
        QString Rang, RangPunkte, KatNr, KatKurz, KatLang;
    };

    TChildReader BeginListOrAbort(const TTag& root) override;
    TChild ReadListChild(const TTag& tag);

    // IOF XML 3.0
    TChild ReadCompetitorChild(const TTag& tag);
    TElement ReadControlCard(const TTag& tag);
    TChild ReadRunnerClubChild(const TTag& tag);
    TChild ReadClassChild(const TTag& tag);

    // IOF XML 2.0.3
    TChild ReadCompetitorChildV2(const TTag& tag);
    TChild ReadRunnerClubChildV2(const TTag& tag);
    TChild ReadCountryChild(const TTag& tag);
    TChild ReadRankChild(const TTag& tag);
    TChild ReadPreSelectedClassChild(const TTag& tag);

    void WriteRecord();

    TCompetitor Teilnehmer;
};
