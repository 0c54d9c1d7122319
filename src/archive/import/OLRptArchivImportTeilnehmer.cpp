#include "archive/import/OLRptArchivImportTeilnehmer.h"

#include "archive/import/XMLIOFCompetitor.h"
#include "data/rules/TableChanges.h"
#include "data/schema/ArchivTables.h"
#include "entries/import/ClubLineImport.h"
#include "entries/import/QVMldImport.h"
#include "imports/NumberedRecords.h"
#include "platform/IniFile.h"

using TRun = TOLRptArchivImportTeilnehmerForm;

static constexpr auto NotImported = "Teilnehmer wurde nicht importiert";

TRun::TOLRptArchivImportTeilnehmerForm(QWidget* owner)
    : TOLRptArchivImportTeilnehmerForm(owner, "OLRptArchivImportTeilnehmerForm",
                                       {"Teilnehmer in das Archiv importieren", 8100001, 8100}) {}

TRun::TOLRptArchivImportTeilnehmerForm(QWidget* owner, const char* name, const TImportInfo& info)
    : TArchivReport(owner, name, info) {
    txImportResult = "Teilnehmers";
    HasFixedColumns = true;
    StreamsXML = true;
}

void TRun::InitImportOptions() {
    const IniFile ini(ImportHandler.IniFilename);
    ImportClubNeu = ini.ReadBool(MldImportKey::Section, MldImportKey::ClubNew, true);
    ImportKatNeu = ini.ReadBool(MldImportKey::Section, MldImportKey::ClassNew, true);
    INsertOnly = ImportHandler.ImportAction == iaAdd || ImportHandler.ImportAction == iaAddAlle;
}

// --- Before the lines ---

void TRun::InitImport() {
    ClubCounts = KatCounts = TeilnAdrCounts = {};
    ClubAbkFehlerList = KatKurzFehlerList = {};
    doubletten_ = {};
    finder_.reset();
    if (ImportHandler.ImportAction != iaNeu && ImportHandler.ImportAction != iaAddAlle) {
        finder_.emplace(RefTeilnDB, ImportHandler.ImportIdentField);
    }
}

std::unique_ptr<TXMLImport> TRun::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFCompetitor>(XMLFolder());
}

bool TRun::AcceptFile() {
    const bool deletes = ImportHandler.ImportAction == iaNeu || ImportClubNeu || ImportKatNeu;
    return !deletes ||
           HasImportableLine(NotImported, [this](const TImportLine& line) { FindTeiln(line); });
}

// Addresses go with the runners and clubs that have them.
void TRun::BeforeImport() {
    const bool areTeilnNew = ImportHandler.ImportAction == iaNeu;
    QStringList tables;
    QVariantList adressen;
    if (areTeilnNew) tables << TeilnDB.TableName();
    if (ImportClubNeu) tables << ClubDB.TableName();
    if (ImportKatNeu) tables << KatDB.TableName();
    if (areTeilnNew && ImportClubNeu) {
        tables << AdressDB.TableName();
    } else if (areTeilnNew) {
        adressen = RunnerAdressIdNrs(TeilnDB);
    } else if (ImportClubNeu) {
        adressen = ClubAdressIdNrs(ClubDB);
    }
    if (tables.isEmpty()) return;
    EmptyTables(tables);
    DeleteRecords(AdressDB, adressen);
}

// --- The lines. Clubs and classes stay when their runner is refused, and he when his address is
// ---

void TRun::ImportLine(const TImportLine& line) {
    bool isWritten = false;
    TryLine(line.Raw(), NotImported, [&] {
        ImportClub(line);
        ImportKat(line);
        const std::optional<int> idNr = FindTeiln(line);
        if (!idNr || ImportHandler.ImportAction != iaAdd) {
            WriteTeiln(line, idNr);
            isWritten = true;
        }
        ++(idNr ? ImportUpdates : ImportInserts);
    });
    if (!isWritten) return;
    ImportAdresse(line, ArTeilnFeld::Adresse, TeilnDB.FieldByName(ArTeiln::AdressIdNr), AdressDB,
                  TeilnAdrCounts, *this);
}

std::optional<int> TRun::FindTeiln(const TImportLine& line) {
    if (finder_) return finder_->Find(line, ImportHandler.ImportAction == iaUpdate);
    if (line.Texts(1, line.Count()).join(QString()).isEmpty()) Reject(NotImported);
    return {};
}

void TRun::ImportClub(const TImportLine& line) {
    const int clubNr = line.Int(ArTeilnFeld::ClubNr);
    if (clubNr < 0) {
        ++ClubCounts.Updates;
        return;
    }
    FindOrAppend(ClubDB, Club::ClubNr, clubNr, ClubCounts, "Verein wurde nicht importiert", [&] {
        ClubAbkFehlerList += AppendNamedClub(ClubDB, InitArClubRec, line, ArTeilnFeld::ClubNr);
    });
}

void TRun::ImportKat(const TImportLine& line) {
    const int katNr = line.Int(ArTeilnFeld::KatNr);
    if (katNr < 0) return;
    FindOrAppend(KatDB, ArKat::KatNr, katNr, KatCounts, "Kategorie wurde nicht importiert", [&] {
        const bool isRenamed = !IsKatKurzFree(KatDB, line.Text(ArTeilnFeld::KatKurz));
        const QString kurz = isRenamed ? ImportName(katNr) : line.Text(ArTeilnFeld::KatKurz);
        const QString lang = line.Text(ArTeilnFeld::KatLang);
        KatDB.Append();
        InitArKatRec(KatDB);
        KatDB.FieldByName(ArKat::KatNr).SetValue(katNr);
        KatDB.FieldByName(ArKat::KatKurz).SetValue(kurz);
        KatDB.FieldByName(ArKat::KatLang).SetValue(isRenamed && lang.isEmpty() ? kurz : lang);
        KatDB.Post();
        if (isRenamed) KatKurzFehlerList += QString::number(katNr) + ' ' + kurz;
    });
}

void TRun::WriteTeiln(const TImportLine& line, std::optional<int> idNr) {
    if (idNr) {
        if (!TeilnDB.FindKey({*idNr})) Reject(NotImported);
        TeilnDB.Edit();
        SetArTeilnFields(TeilnDB, line);
        TeilnDB.Post();
    } else {
        TeilnDB.Append();
        InitArTeilnRec(TeilnDB);
        SetArTeilnFields(TeilnDB, line);
        PostNumbered(TeilnDB);
    }
}

// --- Afterwards ---

void TRun::AfterImport() {
    doubletten_ = TArchivDoubletten(TeilnDB);
}

void TRun::WriteTotals() {
    WriteCountLine("Teilnehmer-Adressen", TeilnAdrCounts);
    ReportWriter.WriteLeer();
    WriteCaptionLine("Eingefuegt", "Gefunden", "Fehlers");
    WriteCountLine("Vereine", ClubCounts);
    WriteCountLine("Kategorien", KatCounts);
    ReportWriter.WriteLeer();
}

void TRun::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteNumberList("Teilnehmer: doppelte Datenbank-Id", doubletten_.DBIdNr);
    WriteTextList("Teilnehmer: doppelte Namen", doubletten_.Name);
    WriteNumberList("Teilnehmer: doppelte Chip-Nummern", doubletten_.ChipNr);
    WriteNumberList("Teilnehmer: doppelte Chip-Nummern Daze", doubletten_.ChipNrDaze);
    WriteTextList("Vereine: Bezeichnung geaendert", ClubAbkFehlerList);
    WriteTextList("Kategorien: Kurzbezeichnung geaendert", KatKurzFehlerList);
}
