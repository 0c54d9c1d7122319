#include "entries/import/QVRptImportClubs.h"

#include "data/rules/ClubSearch.h"
#include "data/rules/LookupTexts.h"
#include "data/rules/ReserveTeiln.h"
#include "data/rules/VakantClub.h"
#include "data/schema/OLTables.h"
#include "entries/import/ClubLineImport.h"
#include "framework/tabledb/DBFieldTexts.h"
#include "imports/XMLIOFClub.h"
#include "tables/dataset/RecordReader.h"

#include <set>

using TRun = TQVRptImportClubsForm;

namespace {

enum TClubFeld {
    fClubNr = 2,
    fAbk,
    fOrt,
    fNat,
    fClubOrt,
    fRegion,
    fNum1,
    fNum2,
    fText1,
    fText2,
    fAdressen
};

} // namespace

TRun::TQVRptImportClubsForm(QWidget* owner)
    : TOLRptImportBaseForm(owner, "QVRptImportClubsForm", {"Vereine importieren", 7030001, 7030}) {
    txImportResult = "Vereine";
}

// --- Before the lines ---

void TRun::InitImport() {
    ClubAdrCounts = {};
    ClubOrtFehlerList = ClubNrLost = {};
}

std::unique_ptr<TXMLImport> TRun::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFClub>(XMLFolder());
}

// The program's own clubs are in no file, so they come back at once.
void TRun::BeforeImport() {
    if (ImportHandler.ImportAction != iaNeu) return;
    const QVariantList adressen = ClubAdressIdNrs(ClubDB);
    const bool hadVakant = ClubDB.Locate(Club::ClubNr, VakantClubNr);
    EmptyTables({Club::Table});
    if (hadVakant) CheckVakantClub(ClubDB);
    if (TeilnDB.FindKey({BckClubNr})) CheckBckClub(ClubDB);
    RunSteps(static_cast<int>(adressen.size()), [&](int index) {
        if (AdressDB.Locate(Adress::IdNr, adressen[index])) AdressDB.Delete();
    });
}

// --- The lines ---

void TRun::ImportLine(const TImportLine& line) {
    const bool isAccepted = TryLine(line.Raw(), "Verein wurde nicht importiert", [&] {
        const QString ort = AsStored(ClubDB.FieldByName(Club::Ort), line.Text(fOrt));
        TClubKey club{line.Int(fClubNr), ort,
                      AsStored(ClubDB.FieldByName(Club::Abk), line.Text(fAbk))};
        if (club.ClubNr < 0) Reject("Clubnummer fehlt");
        if (ort.isEmpty()) club.Ort = "IMP" + QString::number(club.ClubNr);

        const std::optional<int> formerNr = FindClub(club);
        WriteClub(line, club, formerNr);
        if (formerNr && formerNr != club.ClubNr) MoveTeams(*formerNr, club.ClubNr);
        ++(formerNr ? ImportUpdates : ImportInserts);
        if (club.Ort == ort) return;
        ClubOrtFehlerList +=
            QString::number(club.ClubNr) + ' ' + GetClubText(club.ClubNr, ClubDB, false);
    });
    for (int number = 1; isAccepted && number <= AdressenPerClub; ++number) {
        ImportAdresse(line, fAdressen + (number - 1) * AdressFieldCount,
                      ClubDB.FieldByName(Club::AdressIdNr(number)), AdressDB, ClubAdrCounts, *this);
    }
}

std::optional<int> TRun::FindClub(TClubKey& club) {
    const int action = ImportHandler.ImportAction;
    const auto value = [this](const char* field) { return ClubDB.FieldByName(field).Value(); };
    const bool isNumberTaken = ClubDB.Locate(Club::ClubNr, club.ClubNr);
    const bool hasItsName = isNumberTaken && value(Club::Ort).toString() == club.Ort &&
                            value(Club::Abk).toString() == club.Abk;
    const bool isNameTaken = hasItsName || LocateClubByOrtAbk(club.Ort, club.Abk, ClubDB);
    const int nameOwner = value(Club::ClubNr).toInt();
    const bool isByName = ImportHandler.ImportIdentField == Club::ByOrtAbk;

    std::optional<int> found;
    if (action != iaNeu && (isByName ? isNameTaken : isNumberTaken)) {
        found = isByName ? nameOwner : club.ClubNr;
    }
    if (!found && action == iaUpdate) Reject("Verein unbekannt");
    if (isNumberTaken && found != club.ClubNr) Reject("Club-Nr. schon vorhanden");
    // The search also finds the club itself under another spelling of its name.
    if (isNameTaken && found != nameOwner) {
        club.Ort = "IMP" + QString::number(club.ClubNr) + ' ' + club.Ort;
    }
    return found;
}

void TRun::WriteClub(const TImportLine& line, const TClubKey& club, std::optional<int> formerNr) {
    if (formerNr && ClubDB.Locate(Club::ClubNr, *formerNr)) {
        ClubDB.Edit();
    } else {
        ClubDB.Append();
        InitClubRec(ClubDB);
    }
    const std::pair<const char*, QVariant> values[]{
        {Club::ClubNr, club.ClubNr},
        {Club::Ort, club.Ort},
        {Club::Abk, club.Abk},
        {Club::Nat, line.Text(fNat)},
        {Club::ClubOrt, line.Text(fClubOrt)},
        {Club::Region, line.Text(fRegion)},
        {Club::Text1, line.Text(fText1)},
        {Club::Text2, line.Text(fText2)},
    };
    for (const auto& [field, value] : values) ClubDB.FieldByName(field).SetValue(value);
    SetIntFeldFromStr(ClubDB, Club::Num1, line.Text(fNum1));
    SetIntFeldFromStr(ClubDB, Club::Num2, line.Text(fNum2));
    ClubDB.Post();
}

void TRun::MoveTeams(int from, int to) {
    while (TeilnDB.FindKey({from})) {
        TeilnDB.Edit();
        TeilnDB.FieldByName(Teiln::ClubNr).SetValue(to);
        TeilnDB.Post();
    }
}

// --- Afterwards ---

void TRun::AfterImport() {
    std::set<int> clubNrs;
    for (TRecordReader team(TeilnDB, QStringList{Teiln::ClubNr}); team.Next();) {
        if (!team.Value(0).isNull()) clubNrs.insert(team.Value(0).toInt());
    }
    for (const int clubNr : clubNrs) {
        if (!ClubDB.Locate(Club::ClubNr, clubNr)) ClubNrLost += QString::number(clubNr);
    }
}

void TRun::WriteTotals() {
    WriteCountLine("Vereins-Adressen", ClubAdrCounts);
}

void TRun::WriteWarnings() {
    constexpr int All = std::numeric_limits<int>::max();
    WriteTitel("Warnungen");
    WriteTextList("Vereine: Bezeichnung geaendert", ClubOrtFehlerList, All);
    ReportWriter.WriteLeer();
    WriteNumberList("Vereine, die durch diesen Import verloren gingen", ClubNrLost, All);
}
