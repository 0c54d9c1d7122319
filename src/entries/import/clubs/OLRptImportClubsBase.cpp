#include "entries/import/clubs/OLRptImportClubsBase.h"

#include "data/export/ClubExport.h"
#include "data/rules/names/ClubSearch.h"
#include "data/rules/names/LookupTexts.h"
#include "data/rules/names/NameKey.h"
#include "data/rules/names/NamedRecords.h"
#include "data/schema/FieldNames.h"
#include "data/schema/OLTables.h"
#include "entries/import/clubs/ClubAdressen.h"
#include "entries/rules/ClubDetails.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "imports/StatedFields.h"
#include "imports/XMLIOFClub.h"
#include "tables/dataset/CutTexts.h"
#include "tables/dataset/RecordReader.h"

static constexpr auto NotImported = "Verein wurde nicht importiert";

TOLRptImportClubsBaseForm::TOLRptImportClubsBaseForm(QWidget* owner, const char* name,
                                                     const TImportInfo& info,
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

void TOLRptImportClubsBaseForm::InitImport() {
    ClubAdrCounts = {};
    ClubOrtFehlerList = ClubNrLost = {};
}

TVerluste TOLRptImportClubsBaseForm::CountRecordsToDelete() {
    TVerluste verluste;
    verluste[TVerluste::Vereine] = static_cast<int>(ClubsWithoutTeilnehmer().size());
    return verluste;
}

QString TOLRptImportClubsBaseForm::GetExportCSVColumns() const {
    return ClubCSVLabel(true);
}

std::unique_ptr<TXMLImport> TOLRptImportClubsBaseForm::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFClub>(XMLTempFileFolder());
}

bool TOLRptImportClubsBaseForm::AcceptFile() {
    return ImportHandler.ImportAction != iaNeu ||
           HasImportableLineOrReport(NotImported,
                                     [this](const TImportLine& line) { ParseClubKey(line); });
}

void TOLRptImportClubsBaseForm::BeforeImport() {
    reserved_.clear();
    for (const QString& line : Zeilen) reserved_ += ParseLine(line).Int(ClubFeld::ClubNr);
    if (ImportHandler.ImportAction == iaNeu) DeleteClubsWithoutTeilnehmer();
}

QVariantList TOLRptImportClubsBaseForm::ClubsWithoutTeilnehmer() {
    QVariantList unused;
    for (TRecordReader club(ClubDB); club.Next();) {
        const QVariant clubNr = club[Club::ClubNr];
        if (clubNr == VakantClubNr || clubNr == BckClubNr || TeilnDB.FindKey({clubNr})) continue;
        unused += clubNr;
    }
    return unused;
}

void TOLRptImportClubsBaseForm::DeleteClubsWithoutTeilnehmer() {
    Wartebox->WriteLabel("Import: Loesche alte Daten ...");
    const QVariantList before = ClubAdressIdNrs(ClubDB), unused = ClubsWithoutTeilnehmer();
    RunStepsInBatches(static_cast<int>(unused.size()), [&](int index) {
        if (!ClubDB.Locate(Club::ClubNr, unused[index])) return;
        LogDeletion("Vereine", ClubText());
        ClubDB.Delete();
    });
    QVariantList adressen;
    const QVariantList after = ClubAdressIdNrs(ClubDB);
    std::ranges::copy_if(before, std::back_inserter(adressen),
                         [&](const QVariant& idNr) { return !after.contains(idNr); });
    DeleteRecords(AdressDB, adressen);
}

// --- The lines ---

TOLRptImportClubsBaseForm::TClubKey
TOLRptImportClubsBaseForm::ParseClubKey(const TImportLine& line) const {
    const TClubKey club{line.Int(ClubFeld::ClubNr),
                        AsStored(ClubDB.FieldByName(Club::Ort), line.Text(ClubFeld::Ort)),
                        AsStored(ClubDB.FieldByName(Club::Abk), line.Text(ClubFeld::Abk))};
    if (club.ClubNr < 0 && club.Ort.isEmpty() && club.Abk.isEmpty()) Reject("Clubnummer fehlt");
    return club;
}

void TOLRptImportClubsBaseForm::ImportLine(const TImportLine& line) {
    bool isStored = false;
    TryLine(line.Raw(), NotImported, [&] {
        TClubKey club = ParseClubKey(line);
        if (!AcceptClub(line)) return;
        const std::optional<int> formerNr = LocateClubAndCompleteKeyOrReject(line, club);
        const QString formerText = formerNr ? ClubText() : QString();
        WriteClub(line, club, !formerNr);
        if (formerNr) MoveMembersToNumber(TeilnDB, *formerNr, club.ClubNr);
        ++(formerNr ? ImportUpdates : ImportInserts);
        isStored = true;
        if (formerNr && ClubText() != formerText) LogRenaming("Vereine", formerText, ClubText());
    });
    if (!isStored) return;
    QStringList replaced = AdressHashesOfCurrentClub();
    ImportClubAdressen(line, ClubFeld::Adressen, ClubDB, AdressDB, ClubAdrCounts, *this);
    for (const QString& kept : AdressHashesOfCurrentClub()) replaced.removeAll(kept);
    if (!replaced.isEmpty()) LogChange("Vereins-Adressen", "Geaendert", ClubText());
}

QStringList TOLRptImportClubsBaseForm::AdressHashesOfCurrentClub() {
    QStringList records;
    for (const TField* link : AdressLinks(ClubDB)) {
        if (AdressDB.Locate(Adress::IdNr, link->Value())) records += AdressDB.RecordHash();
    }
    return records;
}

// In lists that this program has exported, the number alone identifies a club: users may have
// corrected the names in a spreadsheet.
std::optional<int>
TOLRptImportClubsBaseForm::LocateClubAndCompleteKeyOrReject(const TImportLine& line,
                                                            TClubKey& club) {
    const int action = ImportHandler.ImportAction;
    if (action != iaNeu && action != iaUpdate && action != iaAddUpdate) Reject(NotImported);
    const bool isByName = ImportHandler.ImportIdentField == Club::ByOrtAbk;
    std::optional<int> found;
    if (isByName || !line.IsFromOwnExport() || club.ClubNr < 0) {
        found = LocateNamedClub(ClubDB, isByName ? -1 : club.ClubNr, club.Abk, club.Ort);
    } else if (ClubDB.Locate(Club::ClubNr, club.ClubNr)) {
        found = club.ClubNr;
    }
    if (!found && action == iaUpdate) Reject("Verein unbekannt");
    club.ClubNr = ComputeClubNrOrReject(line, club.ClubNr, found);
    if (found && ClubDB.Locate(Club::ClubNr, *found)) MergeStoredName(line, club);

    // Two clubs can't have the same name. So "Altdorf" becomes "IMP12 Altdorf" if it is taken.
    const QString ort = club.Ort;
    if (club.Ort.isEmpty()) club.Ort = PlaceholderName(club.ClubNr);
    if (LocateClubByOrtAbk(club.Ort, club.Abk, ClubDB) &&
        ClubDB.FieldByName(Club::ClubNr).Value() != (found ? QVariant(*found) : QVariant())) {
        club.Ort =
            AsStored(ClubDB.FieldByName(Club::Ort), PlaceholderName(club.ClubNr) + ' ' + club.Ort);
    }
    if (club.Ort != ort) {
        ClubOrtFehlerList +=
            QString::number(club.ClubNr) + ' ' + FormatClubOrtAbk(club.Ort, club.Abk);
    }
    if (found) ClubDB.Locate(Club::ClubNr, *found);
    return found;
}

// Returns the number that the line's club gets. If this program has exported the list, the list's
// number replaces the stored number `found`: users can change numbers in the list.
int TOLRptImportClubsBaseForm::ComputeClubNrOrReject(const TImportLine& line, int clubNr,
                                                     std::optional<int> found) {
    const bool isGiven = line.IsFromOwnExport() && clubNr >= 0;
    if (!found) {
        // Replaces the highest possible number, since new clubs get numbers above the last one.
        const bool isLast = clubNr == INT_MAX;
        if (isGiven && !isLast && !ClubDB.Locate(Club::ClubNr, clubNr)) return clubNr;
        if (isLast) WriteErrorLine(line.Raw(), "Club-Nr. geaendert");
        return UnusedClubNr(ClubDB, clubNr, reserved_);
    }
    if (!isGiven || clubNr == found) return *found;
    if (ClubDB.Locate(Club::ClubNr, clubNr)) Reject("Club-Nr. schon vorhanden");
    return clubNr;
}

// If another program has written the club's whole name into Ort ("OLG Altdorf"), uses the stored
// Ort and Abk.
void TOLRptImportClubsBaseForm::MergeStoredName(const TImportLine& line, TClubKey& club) {
    const QString ort = ClubDB.FieldByName(Club::Ort).AsString();
    const QString abk = ClubDB.FieldByName(Club::Abk).AsString();
    const bool isWholeName =
        !line.IsFromOwnExport() &&
        ((club.Abk.isEmpty() && !abk.isEmpty()) ||
         IsSpellingVariant(FormatClubAbkOrt(club.Ort, club.Abk), FormatClubAbkOrt(ort, abk)));
    if (isWholeName || club.Ort.isEmpty()) club.Ort = ort;
    if (isWholeName || !line.OverwritesField(ClubFeld::Abk)) club.Abk = abk;
}

void TOLRptImportClubsBaseForm::WriteClub(const TImportLine& line, const TClubKey& club,
                                          bool isNew) {
    if (isNew) {
        ClubDB.Append();
        initClub_(ClubDB);
    } else {
        ClubDB.Edit();
    }
    ClubDB.FieldByName(Club::ClubNr).SetValue(club.ClubNr);
    ClubDB.FieldByName(Club::Ort).SetValue(club.Ort);
    ClubDB.FieldByName(Club::Abk).SetValue(club.Abk);
    TCutTexts::ReportIfCut(ClubDB.FieldByName(Club::Ort), line.Text(ClubFeld::Ort));
    TCutTexts::ReportIfCut(ClubDB.FieldByName(Club::Abk), line.Text(ClubFeld::Abk));
    const TStatedFields stated(ClubDB, line);
    stated.WriteText(Club::Nat, ClubFeld::Nat);
    stated.WriteText(Club::ClubOrt, ClubFeld::ClubOrt);
    stated.WriteText(Club::Region, ClubFeld::Region);
    stated.WriteText(Club::Text1, ClubFeld::Text1);
    stated.WriteText(Club::Text2, ClubFeld::Text2);
    stated.WriteNumber(Club::Num1, ClubFeld::Num1);
    stated.WriteNumber(Club::Num2, ClubFeld::Num2);
    ClubDB.Post();
}

QString TOLRptImportClubsBaseForm::ClubText() {
    const auto text = [this](const char* field) { return ClubDB.FieldByName(field).AsString(); };
    return text(Club::ClubNr) + ' ' + FormatClubOrtAbk(text(Club::Ort), text(Club::Abk));
}

// --- Afterwards ---

void TOLRptImportClubsBaseForm::AfterImport() {
    ClubNrLost = NumbersWithoutRecord(TeilnDB, ClubDB, 0);
}

void TOLRptImportClubsBaseForm::WriteTotals() {
    WriteCountLine("Vereins-Adressen", ClubAdrCounts);
}

void TOLRptImportClubsBaseForm::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteSkippedClubCount();
    WriteTextList("Vereine: Bezeichnung geaendert", ClubOrtFehlerList, AllItems);
    ReportWriter.WriteLeer();
    WriteLostClubs();
}

void TOLRptImportClubsBaseForm::WriteLostClubs() {
    WriteNumberList("Vereine, die durch diesen Import verloren gingen", ClubNrLost, AllItems);
}
