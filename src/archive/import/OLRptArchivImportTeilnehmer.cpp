#include "archive/import/OLRptArchivImportTeilnehmer.h"

#include "archive/import/XMLIOFCompetitor.h"
#include "data/export/ArchivExport.h"
#include "data/rules/TableChanges.h"
#include "data/schema/ArchivTables.h"
#include "entries/import/QVMldImport.h"
#include "entries/import/clubs/ClubAdressen.h"
#include "framework/config/QVAppCfg.h"
#include "imports/NumberedRecords.h"
#include "platform/files/IniFile.h"
#include "tables/dataset/RecordReader.h"

static constexpr auto NotImported = "Teilnehmer wurde nicht importiert";

TOLRptArchivImportTeilnehmerForm::TOLRptArchivImportTeilnehmerForm(QWidget* owner)
    : TOLRptArchivImportTeilnehmerForm(owner, "OLRptArchivImportTeilnehmerForm",
                                       {"Teilnehmer in das Archiv importieren", 8100001, 8100}) {}

TOLRptArchivImportTeilnehmerForm::TOLRptArchivImportTeilnehmerForm(QWidget* owner, const char* name,
                                                                   const TImportInfo& info)
    : TArchivReport(owner, name, info) {
    txImportResult = "Teilnehmers";
    HasFixedColumns = true;
    StreamsXML = true;
}

void TOLRptArchivImportTeilnehmerForm::InitImportOptions() {
    const IniFile ini(ImportHandler.IniFilename);
    const bool isNeu = ImportHandler.ImportAction == iaNeu;
    ImportClubNeu = isNeu && ini.ReadBool(MldImportKey::Section, MldImportKey::ClubNew, false);
    ImportKatNeu = isNeu && ini.ReadBool(MldImportKey::Section, MldImportKey::ClassNew, false);
    InsertOnly = ImportHandler.ImportAction == iaAdd || ImportHandler.ImportAction == iaAddAlle;
    AsksBeforeOverwriting = !IsXMLImport(); // an XML list clears no values
}

// --- Before the lines ---

void TOLRptArchivImportTeilnehmerForm::InitImport() {
    ClubCounts = KatCounts = TeilnAdrCounts = {};
    doubletten_ = {};
    finder_.reset();
    if (ImportHandler.ImportAction != iaNeu && ImportHandler.ImportAction != iaAddAlle) {
        finder_.emplace(RefTeilnDB, ImportHandler.ImportIdentField, IsXMLImport());
    }
}

QString TOLRptArchivImportTeilnehmerForm::GetExportCSVColumns() const {
    return LoadExportCSVLabelArTeiln();
}

std::unique_ptr<TXMLImport> TOLRptArchivImportTeilnehmerForm::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFCompetitor>(XMLTempFileFolder());
}

TVerluste TOLRptArchivImportTeilnehmerForm::CountRecordsToDelete() {
    TVerluste verluste;
    verluste[TVerluste::Teilnehmer] = TeilnDB.RecordCount();
    if (ImportClubNeu) verluste[TVerluste::Vereine] = ClubDB.RecordCount();
    if (ImportKatNeu) verluste[TVerluste::Kategorien] = KatDB.RecordCount();
    return verluste;
}

TVerluste TOLRptArchivImportTeilnehmerForm::CountUpdateVerluste() {
    InitImport();
    QSet<int> emptied;
    for (TDataLines lines = DataLines(); lines.Count > 0; --lines.Count) {
        CatchRejection(NotImported, [&] {
            const TImportLine line = ParseLine(lines.Next());
            const std::optional<int> idNr = CheckLineAndFindTeiln(line);
            if (!idNr || !TeilnDB.FindKey({*idNr})) return;
            if (EmptiesArTeilnFields(TeilnDB, line)) emptied += *idNr;
        });
    }
    TVerluste verluste;
    verluste[TVerluste::ArchivRunnerData] = static_cast<int>(emptied.size());
    return verluste;
}

void TOLRptArchivImportTeilnehmerForm::DisableDeletion() {
    TArchivReport::DisableDeletion();
    ImportClubNeu = ImportKatNeu = false;
}

bool TOLRptArchivImportTeilnehmerForm::AcceptFile() {
    return ImportHandler.ImportAction != iaNeu ||
           HasImportableLineOrReport(
               NotImported, [this](const TImportLine& line) { CheckLineAndFindTeiln(line); });
}

QString TOLRptArchivImportTeilnehmerForm::TeilnName() const {
    return (TeilnDB.FieldByName(ArTeiln::Name).AsString() + ' ' +
            TeilnDB.FieldByName(ArTeiln::Vorname).AsString())
        .trimmed();
}

void TOLRptArchivImportTeilnehmerForm::LogAllAsDeleted(const QString& kind, TDataSet& table,
                                                       const char* nameField,
                                                       const char* secondField) {
    for (TRecordReader record(table); record.Next();) {
        LogDeletion(
            kind, (record[nameField].toString() + ' ' + record[secondField].toString()).trimmed());
    }
}

void TOLRptArchivImportTeilnehmerForm::BeforeImport() {
    if (ImportHandler.ImportAction != iaNeu) return;
    QStringList tables{TeilnDB.TableName()};
    LogAllAsDeleted("Teilnehmers", TeilnDB, ArTeiln::Name, ArTeiln::Vorname);
    if (ImportClubNeu) {
        tables << ClubDB.TableName() << AdressDB.TableName();
        LogAllAsDeleted("Vereine", ClubDB, Club::Abk, Club::Ort);
    }
    if (ImportKatNeu) {
        tables << KatDB.TableName();
        LogAllAsDeleted("Kategorien", KatDB, ArKat::KatKurz, ArKat::KatLang);
    }
    const QVariantList adressen = ImportClubNeu ? QVariantList() : RunnerAdressIdNrs(TeilnDB);
    EmptyTables(tables);
    DeleteRecords(AdressDB, adressen);
}

// --- The lines ---

// If a runner is rejected, a club or class that was added for him remains stored.
void TOLRptArchivImportTeilnehmerForm::ImportLine(const TImportLine& line) {
    bool isWritten = false;
    TryLine(line.Raw(), NotImported, [&] {
        const std::optional<int> idNr = CheckLineAndFindTeiln(line);
        if (!idNr || ImportHandler.ImportAction != iaAdd) {
            const TNumber clubNr = ImportClub(line), katNr = ImportKat(line);
            WriteTeiln(line, idNr, clubNr, katNr);
            isWritten = true;
        }
        if (finder_)
            finder_->RememberMatch(idNr ? *idNr : TeilnDB.FieldByName(ArTeiln::IdNr).AsInteger(),
                                   line);
        ++(idNr ? ImportUpdates : ImportInserts);
    });
    if (!isWritten) return;
    ImportAdresse(line, ArTeilnFeld::Adresse, TeilnDB.FieldByName(ArTeiln::AdressIdNr), AdressDB,
                  TeilnAdrCounts, *this);
}

std::optional<int>
TOLRptArchivImportTeilnehmerForm::CheckLineAndFindTeiln(const TImportLine& line) {
    if (finder_) return finder_->Find(line, ImportHandler.ImportAction == iaUpdate);
    if (line.Texts(1, line.Count()).join(QString()).isEmpty()) Reject(NotImported);
    return {};
}

TOLRptArchivImportTeilnehmerForm::TNumber
TOLRptArchivImportTeilnehmerForm::ImportClub(const TImportLine& line) {
    return FindOrAppendClubOrReject(ClubDB, InitArClubRec, line, ArTeilnFeld::ClubNr, ClubCounts,
                                    *this);
}

TOLRptArchivImportTeilnehmerForm::TNumber
TOLRptArchivImportTeilnehmerForm::ImportKat(const TImportLine& line) {
    const int katNr = line.Int(ArTeilnFeld::KatNr);
    const QString kurz = line.Text(ArTeilnFeld::KatKurz), lang = line.Text(ArTeilnFeld::KatLang);
    if (katNr < 0 && (kurz + lang).isEmpty()) return {};
    return FindOrAppendKatOrReject(
        KatDB, katNr, kurz, lang, KatCounts, [&](int nr, const QString& name) {
            KatDB.Append();
            InitArKatRec(KatDB);
            KatDB.FieldByName(ArKat::KatNr).SetValue(nr);
            KatDB.FieldByName(ArKat::KatKurz).SetValue(name);
            KatDB.FieldByName(ArKat::KatLang).SetValue(lang.isEmpty() ? name : lang);
            KatDB.FieldByName(ArKat::Maennlich).Clear(); // the name doesn't tell the sex
            KatDB.Post();
            if (name == kurz) return;
            LogChange("Kategorien", "Kurzbezeichnung geaendert", QString::number(nr) + ' ' + name);
        });
}

static void SetNumber(TField& field, std::optional<int> number, bool clearIfMissing) {
    if (number || clearIfMissing) field.SetValue(number ? QVariant(*number) : QVariant());
}

void TOLRptArchivImportTeilnehmerForm::WriteTeiln(const TImportLine& line, std::optional<int> idNr,
                                                  TNumber clubNr, TNumber katNr) {
    if (!idNr) {
        TeilnDB.Append();
        InitArTeilnRec(TeilnDB);
    } else if (TeilnDB.FindKey({*idNr})) {
        TeilnDB.Edit();
    } else {
        Reject(NotImported);
    }
    const QString formerName = TeilnName();
    SetArTeilnFields(TeilnDB, line);
    SetNumber(TeilnDB.FieldByName(ArTeiln::ClubNr), clubNr,
              line.OverwritesField(ArTeilnFeld::ClubNr));
    SetNumber(TeilnDB.FieldByName(ArTeiln::KatNr), katNr, line.OverwritesField(ArTeilnFeld::KatNr));
    if (idNr) {
        TeilnDB.Post();
        if (TeilnName() != formerName) LogRenaming("Teilnehmers", formerName, TeilnName());
    } else {
        PostWithNewIdNr(TeilnDB);
    }
}

// --- Afterwards ---

void TOLRptArchivImportTeilnehmerForm::AfterImport() {
    doubletten_ = TArchivDoubletten(TeilnDB);
}

void TOLRptArchivImportTeilnehmerForm::WriteTotals() {
    WriteCountLine("Teilnehmer-Adressen", TeilnAdrCounts);
    ReportWriter.WriteLeer();
    WriteCaptionLine("Eingefuegt", "Gefunden", "Fehlers");
    WriteCountLine("Vereine", ClubCounts);
    WriteCountLine("Kategorien", KatCounts);
    ReportWriter.WriteLeer();
}

void TOLRptArchivImportTeilnehmerForm::WriteWarnings() {
    WriteTitel("Warnungen");
    WriteNumberList("Teilnehmer: doppelte Datenbank-Id", doubletten_.DBIdNr);
    WriteTextList("Teilnehmer: doppelte Namen", doubletten_.Name);
    WriteNumberList("Teilnehmer: doppelte Chip-Nummern", doubletten_.ChipNr);
    WriteNumberList("Teilnehmer: doppelte Chip-Nummern Daze", doubletten_.ChipNrDaze);
}
