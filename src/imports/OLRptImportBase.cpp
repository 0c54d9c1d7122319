#include "imports/OLRptImportBase.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/WKFolders.h"
#include "data/rules/Inconsistencies.h"
#include "framework/basics/MomentText.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/EditNotes.h"
#include "imports/ImportFile.h"
#include "imports/ListEvent.h"
#include "platform/files/Files.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/CutTexts.h"

#include <QApplication>
#include <QScopeGuard>
#include <QThread>

#include <set>

using namespace std::chrono_literals;

namespace {

constexpr auto BatchTime = 200ms;   // between two moves of the progress bar
constexpr auto BatchLockWait = 10s; // longest wait for a locked record; then the import ends
constexpr auto FocusWait = 500ms; // longest wait for the focus; the user may be in another program
constexpr auto ImportingText = "Importiere neue Daten ...";

// The modal box shown during an import. The main menu can't start anything meanwhile.
class TImportBox : public TWartebox {
public:
    TImportBox(QWidget* owner, const QString& title) : TWartebox(owner, title, ImportingText) {
        setWindowModality(Qt::ApplicationModal);
        // Lets this modal box become active, since no other window can.
        setWindowFlag(Qt::WindowDoesNotAcceptFocus, false);
        setAttribute(Qt::WA_ShowWithoutActivating, false);
    }

    // Waits until the box has the focus. If the box closed earlier, Qt would take the focus away
    // from the protocol.
    void ShowFocused() {
        Show();
        for (const QDeadlineTimer end(FocusWait);
             isVisible() && QApplication::activeWindow() != this && !end.hasExpired();
             QThread::msleep(2)) {
            ProcessMessages();
        }
    }

protected:
    void FormCloseQuery(bool& canClose) override { canClose = false; }
};

} // namespace

TOLRptImportBaseForm::TOLRptImportBaseForm(QWidget* owner, const char* name,
                                           const TImportInfo& info)
    : TBaseReportForm(owner, name), Info(info) {
    IsWorkReport = true;
    for (QWidget* item : std::initializer_list<QWidget*>{
             miFormate, miLabel, miLabelPdf, miExport, sepReportLayout, miResetLabelToDefault,
             miDeleteLabelLayout, miAddLabelLayout, miLabelLayout, mpLabelLayout}) {
        item->hide();
    }
}

// --- The window ---

void TOLRptImportBaseForm::InitForm() {
    setWindowTitle(Info.Title);
    HelpContext = Info.Help;
    ReportWriter.SetReportId(Info.ReportId);
    ReportWriter.SharedDefaultName = "Import";
}

TUrWKDaten& TOLRptImportBaseForm::WKOrArchivDaten() {
    if (!AktWK()) ShowFehlerAbort(this, "Kein Wettkampf ausgewaehlt");
    return *AktWK();
}

void TOLRptImportBaseForm::LinkTables() {
    Tables.Link(WKOrArchivDaten());
}

void TOLRptImportBaseForm::OpenTables() {
    Tables.Open();
}

void TOLRptImportBaseForm::CloseTables() {
    Tables.Close();
}

void TOLRptImportBaseForm::CreateObjects() {
    ReportWriter.EditErlaubt = false;
    ImportHandler.IniFilename = GetReportIniDateiName();
    ImportHandler.ReadFromIni();
    ImportDateiname = IsXMLImport() ? ImportHandler.XMLFilename : ImportHandler.CSVFilename;
    csvFormat_ = TCSVFormat::Configured();
    InitImportOptions();
}

void TOLRptImportBaseForm::AfterVisible() {
    auto close = qScopeGuard([this] { PostCall(this, [this] { Close(); }); });
    if (!ConfirmStartAndLockTables()) return;
    close.dismiss();
    LeerAnzeige = false;
    DoRefresh();
}

// Returns false if the import only adds records, or only applies what has changed in another
// program's list since the last import.
bool TOLRptImportBaseForm::NeedsOverwriteQuestion() const {
    const int action = ImportHandler.ImportAction;
    return AsksBeforeOverwriting && action != iaAdd && (IsOwnExport() || action == iaUpdate);
}

// While a question is open, the tables are closed, so that other PCs can use them. If changes by
// other PCs lead to a different question, asks the user again.
bool TOLRptImportBaseForm::ConfirmStartAndLockTables() {
    if (!DeletesFirst() && ImportHandler.ImportAction != iaAddAlle && !NeedsOverwriteQuestion()) {
        return ConfirmStart() && LockTablesOrReport();
    }
    const auto forget = qScopeGuard([this] { Zeilen.clear(); });
    if (!DeletesFirst()) {
        const TWaitCursor wait;
        CatchRejection({}, [this] { ReadZeilen(); }); // the run reports errors in the file
    }
    auto close = qScopeGuard([this] { Guarded([this] { CloseTables(); }); });
    std::optional<QString> confirmed;
    for (TImportTables::TChangeMarks marks; LockTablesOrReport();) {
        const QString question =
            confirmed && Tables.ReadChangeMarks() == marks ? *confirmed : VerlusteQuestion();
        if (confirmed && (question.isEmpty() || question == confirmed)) {
            close.dismiss();
            return true;
        }
        marks = Tables.ReadChangeMarks();
        CloseTables();
        const QString news =
            confirmed ? MLText("Die Daten wurden inzwischen geaendert.") + '\n' : "";
        if (!(question.isEmpty() ? ConfirmStart() : ConfirmWithFileInfo(news + question)))
            return false;
        confirmed = question;
    }
    return false;
}

static const char* ActionDescription(int action) {
    switch (action) {
    case iaUpdate:
        return "Der Import aendert, was schon da ist, und fuegt nichts hinzu.";
    case iaAdd:
        return "Der Import fuegt hinzu, was noch fehlt, und laesst alles andere, wie es ist.";
    case iaAddAlle:
    case iaNeu:
        return "Der Import fuegt alles neu hinzu.";
    default:
        return "Der Import aendert, was schon da ist, und fuegt hinzu, was noch fehlt.";
    }
}

// Adds the file's creation time to the question, and its event if it isn't the open competition.
// Ignores errors in the file, since the import reports them.
bool TOLRptImportBaseForm::ConfirmWithFileInfo(const QString& question, bool isHarmless) {
    QString event;
    QDateTime created;
    if (ImportsEntries && IsXMLImport()) {
        CatchRejection({}, [&] {
            event =
                EventTextIfFarFrom(ImportDateiname, XMLTempFileFolder(), AktWK()->NzDatum.date());
            created = ListCreationTime(ImportDateiname, XMLTempFileFolder());
        });
    }
    QString text = question;
    if (created.isValid()) {
        text.prepend(MLText("Die Datei ist vom %1.").arg(MomentText(created)) + '\n');
    }
    if (event.isEmpty()) return (isHarmless ? FrageJaNein : FrageNein)(this, FormCaption, text);
    text.prepend(MLText("Die Datei ist von einem anderen Wettkampf: %1.").arg(event) + '\n');
    return FrageNein(this, FormCaption, text);
}

bool TOLRptImportBaseForm::ConfirmStart() {
    return ConfirmWithFileInfo(MLText(ActionDescription(ImportHandler.ImportAction)) + '\n' +
                                   MLText("Import starten?"),
                               true);
}

void TOLRptImportBaseForm::ReadZeilen() {
    if (!IsXMLImport()) {
        Zeilen = ReadImportFile(ImportDateiname, ImportHandler.CSVLabel, csvFormat_);
        if (ImportHandler.HasCSVHeader) csvFormat_.CollectCaptionedColumns(Zeilen.value(0));
        return;
    }
    const std::unique_ptr<TXMLImport> reader = CreateXMLImport();
    TZNXmlScanner scanner;
    scanner.LoadFromFile(PathAsOnDisk(ImportDateiname));
    scanner.Execute(*reader);
    if (scanner.Stopped()) return;
    reader->Finalize();
    Zeilen = TTextReader(reader->Tempfilename).ReadLines();
}

QString TOLRptImportBaseForm::VerlusteQuestion() {
    const TWaitCursor wait;
    if (DeletesFirst()) {
        const TVerluste verluste = CountRecordsToDelete();
        if (verluste.IsEmpty()) return {};
        return MLText("Dieser Import loescht zuerst: %1.\\\\nWollen Sie das wirklich?")
            .arg(verluste.Text());
    }
    if (Zeilen.isEmpty()) return {};
    if (ImportHandler.ImportAction == iaAddAlle) {
        const int doubles = CountAlreadyEnteredTeams();
        if (doubles == 0) return {};
        return MLText("Staffeln der Datei, die schon gemeldet sind: %1. Sie waeren danach "
                      "doppelt vorhanden. Mit \"Hinzufuegen und aendern\" werden sie nur "
                      "geaendert.\\\\nTrotzdem alle neu hinzufuegen?")
            .arg(doubles);
    }
    const TVerluste replaced = CountUpdateVerluste();
    if (replaced.IsEmpty()) return {};
    return MLText("Es gilt alles, was die Datei sagt, auch wo hier seither etwas "
                  "geaendert wurde. Sie ersetzt oder leert: %1.\\\\nImport starten?")
        .arg(replaced.Text());
}

TVerluste TOLRptImportBaseForm::CountUpdateVerluste() {
    const TEnteredValues valuesBefore = EnteredValues();
    std::optional<TEnteredValues> valuesAfter;
    ImportFehler = ImportInserts = ImportAnz = ImportUpdates = 0;
    collectsErrors_ = true;
    const TOutcome outcome = RunUnattended(BatchLockWait, [&] {
        const auto tryLines = [&] {
            InitImport();
            BeforeImport();
            IsXMLImport() ? ImportTempLines() : ImportCSVFile();
            valuesAfter = EnteredValues();
        };
        Tables.RunCommittingOnError(tryLines, true);
    });
    collectsErrors_ = false;
    errorLines_.clear();
    if (!valuesAfter) throw EError(outcome.Error.toStdString());
    TVerluste replaced;
    for (const auto& value : valuesBefore) replaced[value.first] += !valuesAfter->contains(value);
    return replaced;
}

bool TOLRptImportBaseForm::LockTablesOrReport() {
    if (CatchRejection(NeedsExclusiveText, [this] { OpenTables(); }).isEmpty()) return true;
    Guarded([this] { CloseTables(); });
    const QStringList pcs = EditingPCs(WKOrArchivDaten().aktWKVerz);
    const QString unsaved = MLText("Ein Datensatz ist noch nicht gespeichert. Speichern Sie ihn "
                                   "zuerst.");
    ShowFehler(this, pcs.isEmpty() ? NeedsExclusiveText : unsaved + "\nPC: " + pcs.join(", "));
    return false;
}

void TOLRptImportBaseForm::DisableDeletion() {
    if (ImportHandler.ImportAction == iaNeu) ImportHandler.ImportAction = iaAddUpdate;
}

// A repeated import must neither delete data nor add all teams again.
void TOLRptImportBaseForm::ReplaceUnrepeatableAction() {
    if (ImportHandler.ImportAction == iaAddAlle) ImportHandler.ImportAction = iaAddUpdate;
    if (!DeletesFirst()) return;
    DisableDeletion();
    isDeletionDisabled_ = true;
}

void TOLRptImportBaseForm::RefreshReport() {
    if (!LeerAnzeige) {
        if (std::exchange(hasRun_, true)) {
            ReplaceUnrepeatableAction();
            if (!ConfirmStartAndLockTables()) return;
        }
        return TBaseReportForm::RefreshReport();
    }
    SetListTitel();
    ZoomChanged();
    ReportWriter.ClearReport();
}

// --- A run ---

void TOLRptImportBaseForm::WriteAll() {
    const TFormPtr box(CreateForm<TImportBox>(this, FormCaption));
    box->ShowFocused();
    const QScopedValueRollback<TWartebox*> shown(Wartebox, box.get());
    changes_.clear();
    std::set<QString> cutTexts; // logs each text once; a club may be in many lines
    const TCutTexts listener([&](const QString& text, const QString& kept) {
        if (cutTexts.insert(text).second)
            LogChange("Texte", "zu lang, gekuerzt", text + " -> " + kept);
    });
    try {
        RunImport();
    } catch (const EAbort&) {
        WriteAbortedProtokoll("Vorgang abgebrochen", false);
    } catch (const EEncodingError& error) {
        WriteAbortedProtokoll(error.what(), true);
    } catch (const EKarteiEngineError& error) {
        WriteAbortedProtokoll(KarteiErrorText(error), false);
    } catch (const std::exception& error) {
        WriteAbortedProtokoll(error.what(), false);
    }
    XMLImport.reset();
    Zeilen.clear();
}

void TOLRptImportBaseForm::RunImport() {
    QElapsedTimer time;
    time.start();
    ImportFehler = ImportInserts = ImportAnz = ImportUpdates = 0;
    InitImport();
    WriteSettingsBlock();
    if (!QFileInfo::exists(PathAsOnDisk(ImportDateiname))) throw EError("Datei nicht gefunden");
    ImportFile();
    WriteResult(time.elapsed());
}

void TOLRptImportBaseForm::ImportFile() {
    bool hasData = false;
    if (IsXMLImport()) {
        if (!ReadXMLFile()) return;
        hasData = XMLImport->FoundData();
    } else {
        ReadCSVFile();
        const int header = ImportHandler.CSVLabel.isEmpty() ? 0 : 1;
        hasData = std::any_of(Zeilen.begin() + header, Zeilen.end(),
                              [](const QString& line) { return !line.trimmed().isEmpty(); });
    }
    collectsErrors_ = true;
    if (!hasData || !HasValidRecordsOrLogErrors()) {
        WriteErrorLines();
        ReportWriter.WriteLog("*** " + MLText("Die Datei enthaelt keine Daten fuer diesen Import"));
        return;
    }
    if (!AcceptFile()) return WriteErrorLines();
    for (const QString& line : Zeilen) LogUnstorableNames(line);
    const auto inconsistenciesBefore = TryFindWKInconsistencies();
    BeforeImport();
    Wartebox->WriteLabel(ImportingText);
    if (IsXMLImport()) {
        WriteTitel("Import der XML-Datei");
        ImportTempLines();
        WriteErrorLines();
        AfterXMLImport();
        XMLImport.reset();
    } else {
        ImportCSVFile();
        WriteErrorLines();
    }
    AfterImport();
    if (!IsXMLImport()) LogUnreadableCells();
    if (inconsistenciesBefore) LogNewInconsistencies(*inconsistenciesBefore);
}

std::optional<std::vector<TInconsistency>> TOLRptImportBaseForm::TryFindWKInconsistencies() {
    std::optional<std::vector<TInconsistency>> all;
    const auto read = [&] { all = FindInconsistencies(ReadWKSnapshot(*AktWK())); };
    if (AktWK()) (void)RunUnattended(LockWait, read);
    return all;
}

void TOLRptImportBaseForm::LogNewInconsistencies(const std::vector<TInconsistency>& before) {
    constexpr int maxItems = 25; // the check windows show all
    const auto now = TryFindWKInconsistencies();
    if (!now) return;
    std::set<TInconsistency::TKey> known;
    for (const TInconsistency& each : before) known.insert(each.Key);
    QStringList news;
    for (const TInconsistency& each : *now) {
        if (!known.contains(each.Key)) news += each.Text();
    }
    if (news.isEmpty()) return;
    changes_.push_back({MLText("Das passt jetzt nicht mehr zusammen"), news, maxItems});
}

// Checks the file again, since it may have been replaced after the dialog's check.
void TOLRptImportBaseForm::ReadCSVFile() {
    Zeilen = ReadImportFile(ImportDateiname, ImportHandler.CSVLabel, csvFormat_);
    if (ImportHandler.HasCSVHeader) csvFormat_.CollectCaptionedColumns(Zeilen.value(0));
    csvFormat_.UnreadableFields = std::make_shared<QHash<QString, std::set<int>>>();
    if (HasFixedColumns && IsFileTruncated(ImportDateiname, Zeilen, csvFormat_, ColumnsPerGroup)) {
        throw EError("Die Datei endet mitten in einer Zeile");
    }
    if (ImportHandler.HasCSVHeader &&
        HasMovedColumns(Zeilen.value(0), GetExportCSVColumns(), csvFormat_)) {
        throw EError("Die Spalten der Datei stehen in einer anderen Reihenfolge als im Export");
    }
    WriteLeer(2);
    WriteTitel(GetFehlerTitel());
}

bool TOLRptImportBaseForm::ReadXMLFile() {
    Wartebox->WriteStatus("Scannen der XML-Datei");
    WriteLeer(2);
    WriteTitel("Scannen der XML-Datei");
    XMLImport = CreateXMLImport();
    TZNXmlScanner scanner;
    Wartebox->InitBar(1, 100);
    scanner.OnPercent = [this] { Wartebox->StepStatus(false); };
    scanner.LoadFromFile(PathAsOnDisk(ImportDateiname));
    scanner.Execute(*XMLImport);
    WriteScanResult(scanner.Stopped());
    if (scanner.Stopped()) {
        ImportFehler = 1;
        return false;
    }
    XMLImport->Finalize();
    if (!StreamsXML) Zeilen = TTextReader(XMLImport->Tempfilename).ReadLines();
    return true;
}

QString TOLRptImportBaseForm::GetFehlerTitel() const {
    return "Fehlerhafte Zeilen (nicht importiert)";
}

std::unique_ptr<TXMLImport> TOLRptImportBaseForm::CreateXMLImport() {
    return std::make_unique<TXMLImport>(XMLTempFileFolder());
}

// --- The lines ---

TImportLine TOLRptImportBaseForm::ParseLine(const QString& line) const {
    return TImportLine(line, IsXMLImport() ? TCSVFormat() : csvFormat_);
}

void TOLRptImportBaseForm::ImportCSVFile() {
    ImportDataLines();
}

void TOLRptImportBaseForm::ImportTempLines() {
    ImportDataLines();
}

TOLRptImportBaseForm::TDataLines TOLRptImportBaseForm::DataLines() const {
    if (IsXMLImport() && StreamsXML) {
        const auto file = std::make_shared<TTextReader>(XMLImport->Tempfilename);
        return {XMLImport->LineCount(), [file] { return file->ReadLine(); }};
    }
    const int first = !IsXMLImport() && ImportHandler.HasCSVHeader ? 1 : 0;
    return {static_cast<int>(Zeilen.size()) - first,
            [this, next = first]() mutable { return Zeilen[next++]; }};
}

void TOLRptImportBaseForm::ImportDataLines() {
    const TDataLines lines = DataLines();
    RunStepsInBatches(lines.Count, [&](int) {
        ++ImportAnz;
        const TImportLine line = ParseLine(lines.Next());
        if (StreamsXML && IsXMLImport()) LogUnstorableNames(line.Raw());
        if (AcceptLine(line)) ImportLine(line);
    });
}

bool TOLRptImportBaseForm::HasImportableLineOrReport(
    const QString& reason, const std::function<void(const TImportLine&)>& check) {
    TDataLines lines = DataLines();
    QStringList reasons;
    Wartebox->InitBar(1, lines.Count);
    while (reasons.size() < lines.Count) {
        const QString line = lines.Next();
        reasons += CatchRejection(reason, [&] { check(ParseLine(line)); });
        if (reasons.last().isEmpty()) return true;
        Wartebox->StepStatus(false);
    }
    ReportWriter.WriteLog("*** " + MLText("Keine Zeile der Datei kann importiert werden. Es wurde "
                                          "nichts geloescht oder geaendert."));
    ReportWriter.WriteLeer();
    lines = DataLines();
    for (const QString& rejected : reasons) WriteErrorLine(lines.Next(), rejected);
    ImportFehler = ImportAnz = lines.Count;
    return false;
}

// The tables can't store Chinese or Arabic letters. Logs texts of which nothing would be left.
void TOLRptImportBaseForm::LogUnstorableNames(const QString& line) {
    constexpr QChar FirstForeign(0x0500); // Latin, Greek and Cyrillic letters come before it
    if (std::ranges::none_of(line, [=](QChar c) { return c >= FirstForeign && c.isLetter(); })) {
        return;
    }
    const TImportLine fields = ParseLine(line);
    for (const QString& text : fields.Texts(1, fields.Count())) {
        if (!text.isEmpty() && QString(FromAnsi(ToAnsi(text))).trimmed().isEmpty()) {
            LogChange("Namen", "kein Buchstabe laesst sich speichern", text);
        }
    }
}

void TOLRptImportBaseForm::LogUnreadableCells() {
    const auto unread = std::exchange(csvFormat_.UnreadableFields, {});
    const TImportLine head = ParseLine(Zeilen.value(0));
    for (int row = ImportHandler.HasCSVHeader ? 1 : 0; row < Zeilen.size(); ++row) {
        for (const int field : unread->value(Zeilen[row])) {
            LogChange("Zellen", "nicht lesbar",
                      MLText("Import_Zeile") + QString(" %1: ").arg(row + 1) +
                          (head.Text(field) + ' ' + ParseLine(Zeilen[row]).Text(field)).trimmed());
        }
    }
}

void TOLRptImportBaseForm::WriteLastLinesFile(const TLastImportLines& lines) {
    const QString error =
        CatchRejection("Datei konnte nicht gespeichert werden", [&] { lines.WriteLines(); });
    if (!error.isEmpty()) ReportWriter.WriteLog("*** " + MLText(error) + ": " + LastLinesFile);
}

void TOLRptImportBaseForm::EmptyTables(const QStringList& tableNames) {
    Wartebox->WriteLabel("Import: Loesche alte Daten ...");
    Wartebox->WriteStatus(tableNames.join(", "));
    Tables.EmptyTables(tableNames);
}

void TOLRptImportBaseForm::DeleteRecords(TDataSet& table, const QVariantList& numbers) {
    RunStepsInBatches(static_cast<int>(numbers.size()), [&](int index) {
        if (table.Locate(table.Fields(0).FieldName(), numbers[index])) table.Delete();
    });
}

void TOLRptImportBaseForm::RunStepsInBatches(int count, const std::function<void(int)>& step) {
    if (!Wartebox) { // a trial run, which is a single transaction
        for (int i = 0; i < count; ++i) step(i);
        return;
    }
    Wartebox->InitBar(1, std::max(count, 1));
    for (int next = 0; next < count;) {
        const int first = next;
        const std::size_t formerErrors = errorLines_.size();
        const std::vector<TChanges> formerChanges = changes_;
        std::exception_ptr error, stepError;
        const TOutcome outcome = RunUnattended(BatchLockWait, [&] {
            const QDeadlineTimer end(BatchTime);
            try {
                Tables.RunCommittingOnError([&] {
                    try {
                        do step(next++);
                        while (next < count && !end.hasExpired());
                    } catch (...) {
                        stepError = std::current_exception();
                        throw;
                    }
                });
            } catch (...) {
                error = std::current_exception();
            }
        });
        if (error != stepError) { // the batch couldn't be stored, so its protocol lines are wrong
            errorLines_.resize(std::min(formerErrors, errorLines_.size()));
            changes_ = formerChanges;
        }
        try {
            if (error) std::rethrow_exception(error);
        } catch (const EAbort&) {
            // Throws the text of the suppressed message box, so that the protocol shows it.
            if (!outcome.Error.isEmpty()) throw EError(outcome.Error.toStdString());
            throw;
        }
        Wartebox->Step = next - first;
        Wartebox->StepStatus(true);
    }
}

bool TOLRptImportBaseForm::TryLine(const QString& line, const QString& reason,
                                   const std::function<void()>& work) {
    const QString rejected = CatchRejection(reason, work);
    if (rejected.isEmpty()) return true;
    Tables.Cancel();
    ++ImportFehler;
    AddErrorLine({line, rejected, true});
    return false;
}
