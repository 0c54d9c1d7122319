// Converts an IOF XML entry list of relay teams (3.0 or 2.0.3) to lines of the program's layouts.
// Skips entries of single runners.
//
// Each record consists of a club line (ClubLineImport.h), its team lines (TeamImport.h) and
// EndOfRecord. If IsLegs is set, each runner has a line of the layout "QV0018_V12" instead. This
// line ends with the team's club, class, designation and number.
#pragma once

#include "data/competition/ChipSystem.h"
#include "imports/XMLImportIOF.h"

#include <set>

class TXMLImportIOFEntryRelay : public TXMLImportIOF {
public:
    TXMLImportIOFEntryRelay(const QString& folder, TChipSystem chipSystem);

    const TChipSystem ChipSystem; // selects the card in a 2.0.3 list
    bool IsLegs = false;
    // The creator named in lists from the service olEvents. Read from the main settings file:
    // section "olEvents", entry "Creator".
    QString OlEventsCreator;

    void Clear() override;
    bool FoundData() const override { return teamCount_ > 0 && TXMLImport::FoundData(); }

private:
    struct TMember : TPerson {
        QString Leg, Order;
    };
    struct TTeam {
        bool IsTeam = false; // false for the entry of a single runner
        QString EntryIdNr, EntryTime, KatNr, KatKurz, KatLang, StartNr, StBez, Fee, Paid, CzeNote;
        std::vector<TMember> Members;
        std::set<int> XtraLegs; // legs with several runners
    };

    TChildReader BeginListOrAbort(const TTag& root) override;
    void BeginMember();
    TMember& CurrentMember() { return team_.Members.back(); }
    TElement ReadLegOrder();
    static TElement AmountAddedTo(QString& sum);

    // IOF XML 3.0: XMLImportIOFEntryRelayV3.cpp
    TChild ReadListChild(const TTag& tag);
    TChild ReadTeamEntryChild(const TTag& tag);
    TChild ReadClassChild(const TTag& tag);
    TChild ReadAssignedFeeChild(const TTag& tag);
    TChild ReadFeeChild(const TTag& tag);
    TChild ReadTeamExtension(const TTag& tag);
    TChild ReadTeamEntryPersonChild(const TTag& tag);

    // IOF XML 2.0.3: XMLImportIOFEntryRelayV2.cpp
    TChild ReadListChildV2(const TTag& tag);
    TChild ReadClubEntryChild(const TTag& tag);
    TChild ReadEntryChild(const TTag& tag);
    TChild ReadEntryDateChild(const TTag& tag);
    TChild ReadEntryClassChild(const TTag& tag);
    TChild ReadTeamCompetitorChild(const TTag& tag);

    QString ClubName() const;
    void WriteClub(); // once for each record
    void WriteTeamLines();
    void WriteEndOfRecordLine();
    QStringList TeamFieldValues() const;
    QStringList MemberFieldValues(const TMember& member) const;

    TTeam team_;
    bool isClubWritten_ = false;
    int teamCount_ = 0;
};
