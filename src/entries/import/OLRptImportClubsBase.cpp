#include "entries/import/OLRptImportClubsBase.h"

#include "data/rules/ClubSearch.h"
#include "data/rules/LookupTexts.h"
#include "data/schema/FieldNames.h"
#include "entries/import/ClubLineImport.h"
#include "framework/tabledb/DBFieldTexts.h"
#include "imports/NumberedRecords.h"
#include "imports/XMLIOFClub.h"

using TRun = TOLRptImportClubsBaseForm;

static constexpr auto NotImported = "Verein wurde nicht importiert";

TRun::TOLRptImportClubsBaseForm(QWidget* owner, const char* name, const TImportInfo& info,
                                const TClubTables& tables)
    : TOLRptImportBaseForm(owner, name, info),
      ClubDB(Tables.Add(tables.Clubs, tuLocked)),
      AdressDB(Tables.Add(tables.Adressen, tuLocked)),
      TeilnDB(Tables.Add(tables.Members, tuLocked, Teiln::ByClubNr)),
      initClub_(tables.InitClub) {
    txImportResult = "Vereine";
    HasFixedColumns = true;
}

// --- Before the lines ---

void TRun::InitImport() {
    ClubAdrCounts = {};
    ClubOrtFehlerList = ClubNrLost = {};
}

std::unique_ptr<TXMLImport> TRun::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFClub>(XMLFolder());
}

bool TRun::AcceptFile() {
    return ImportHandler.ImportAction != iaNeu ||
           HasImportableLine(NotImported, [this](const TImportLine& line) { KeyOf(line); });
}

void TRun::BeforeImport() {
    if (ImportHandler.ImportAction != iaNeu) return;
    const QVariantList adressen = ClubAdressIdNrs(ClubDB);
    EmptyClubs();
    DeleteRecords(AdressDB, adressen);
}

void TRun::EmptyClubs() {
    EmptyTables({ClubDB.TableName()});
}

// --- The lines ---

TRun::TClubKey TRun::KeyOf(const TImportLine& line) const {
    const int clubNr = line.Int(ClubFeld::ClubNr);
    if (clubNr < 0) Reject("Clubnummer fehlt");
    return {clubNr, AsStored(ClubDB.FieldByName(Club::Ort), line.Text(ClubFeld::Ort)),
            AsStored(ClubDB.FieldByName(Club::Abk), line.Text(ClubFeld::Abk))};
}

void TRun::ImportLine(const TImportLine& line) {
    bool isStored = false;
    TryLine(line.Raw(), NotImported, [&] {
        TClubKey club = KeyOf(line);
        const QString ort = club.Ort;
        if (ort.isEmpty()) club.Ort = ImportName(club.ClubNr);
        if (AcceptClub(line)) {
            const std::optional<int> formerNr = FindClub(club);
            WriteClub(line, club, formerNr);
            if (formerNr) Renumber(TeilnDB, *formerNr, club.ClubNr);
            ++(formerNr ? ImportUpdates : ImportInserts);
            isStored = true;
        }
        if (club.Ort == ort) return;
        ClubOrtFehlerList +=
            QString::number(club.ClubNr) + ' ' + FormatClubOrtAbk(club.Ort, club.Abk);
    });
    for (int number = 1; isStored && number <= AdressenPerClub; ++number) {
        ImportAdresse(line, ClubFeld::Adressen + (number - 1) * AdressFieldCount,
                      ClubDB.FieldByName(Club::AdressIdNr(number)), AdressDB, ClubAdrCounts, *this);
    }
}

std::optional<int> TRun::FindClub(TClubKey& club) {
    const int action = ImportHandler.ImportAction;
    if (action != iaNeu && action != iaUpdate && action != iaAddUpdate) Reject(NotImported);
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
        club.Ort =
            AsStored(ClubDB.FieldByName(Club::Ort), ImportName(club.ClubNr) + ' ' + club.Ort);
    }
    return found;
}

void TRun::WriteClub(const TImportLine& line, const TClubKey& club, std::optional<int> formerNr) {
    if (formerNr && ClubDB.Locate(Club::ClubNr, *formerNr)) {
        ClubDB.Edit();
    } else {
        ClubDB.Append();
        initClub_(ClubDB);
    }
    const std::pair<const char*, QVariant> values[]{
        {Club::ClubNr, club.ClubNr},
        {Club::Ort, club.Ort},
        {Club::Abk, club.Abk},
        {Club::Nat, line.Text(ClubFeld::Nat)},
        {Club::ClubOrt, line.Text(ClubFeld::ClubOrt)},
        {Club::Region, line.Text(ClubFeld::Region)},
        {Club::Text1, line.Text(ClubFeld::Text1)},
        {Club::Text2, line.Text(ClubFeld::Text2)},
    };
    for (const auto& [field, value] : values) ClubDB.FieldByName(field).SetValue(value);
    SetIntFeldFromStr(ClubDB, Club::Num1, line.Text(ClubFeld::Num1));
    SetIntFeldFromStr(ClubDB, Club::Num2, line.Text(ClubFeld::Num2));
    ClubDB.Post();
}

// --- Afterwards ---

void TRun::AfterImport() {
    ClubNrLost = LostNumbers(TeilnDB, ClubDB, 0);
}

void TRun::WriteTotals() {
    WriteCountLine("Vereins-Adressen", ClubAdrCounts);
}

void TRun::WriteWarnings() {
    WriteTitel("Warnungen");
    WritePassedOver();
    WriteTextList("Vereine: Bezeichnung geaendert", ClubOrtFehlerList, AllItems);
    ReportWriter.WriteLeer();
    WriteLostClubs();
}

void TRun::WriteLostClubs() {
    WriteNumberList("Vereine, die durch diesen Import verloren gingen", ClubNrLost, AllItems);
}
