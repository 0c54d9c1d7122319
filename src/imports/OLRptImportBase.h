// The base of all import runs: a report window that carries an import out and is its protocol.
//
// It opens after the import's dialog, whose window code is its report id, asks, and runs; only
// "Aktualisieren" asks and runs again, and then nothing is deleted. It reads the whole file before
// anything is changed: one that is wrong, damaged or without data never reaches BeforeImport.
// Meanwhile the program takes no input.
//
// All imports keep to these rules:
//   - They change only what the file says: see TImportLine::IsStated, and StatedFields.h.
//   - A number of the file is ours only with a second sign: see NamedRecords.h.
//   - The program's own lists are taken as they stand; the question says what that replaces. Of
//     others only the news count: see LastImportLines.h.
//   - They delete only when somebody has chosen that, and only what nobody uses any more.
//     CountRecordsToDelete says beforehand what that costs.
//   - The protocol tells every loss and every renaming: LogLoss, LogRenaming.
//
//     TKarteiTable& KatDB = Tables.Add(Kat::Table, tuLocked);   // a member
//
//     TMyRunForm::TMyRunForm(QWidget* owner)
//         : TOLRptImportBaseForm(owner, "MyRunForm", {"Kategorien importieren", 7020001, 7020}) {
//         txImportResult = "Kategorien";
//     }
//     void TMyRunForm::BeforeImport() {
//         if (ImportHandler.ImportAction == iaNeu) EmptyTables({Kat::Table});
//     }
//     void TMyRunForm::ImportLine(const TImportLine& line) {
//         TryLine(line.Raw(), "Kategorie wurde nicht importiert", [&] {
//             if (line.Int(2) < 1) Reject("Kategorien-Nr. fehlt");
//             …
//             ++ImportInserts;
//         });
//     }
//
// All runs have the layout resources/Default/Import.znrpt.
#pragma once

#include "data/rules/Verluste.h"
#include "framework/basics/XMLAllg.h"
#include "framework/config/ImportHandler.h"
#include "imports/ImportLine.h"
#include "imports/ImportTables.h"
#include "imports/LastImportLines.h"
#include "reports/window/BaseReport.h"

#include <set>

struct TImportInfo {
    QString Title; // native
    int ReportId = 0;
    int Help = 0;
};

using TEnteredValues =
    std::set<std::pair<TVerluste::TArt, QString>>; // each with what it belongs to

struct TInconsistency;

class TOLRptImportBaseForm : public TBaseReportForm, public IImportProtokoll {
public:
    void OpenTables() override; // those of Tables, with their locks
    void CloseTables() override;
    void WriteErrorLine(const QString& line, const QString& reason) override;
    void LogLoss(const QString& kind, const QString& name) override;
    void LogRenaming(const QString& kind, const QString& from, const QString& to) override;
    void LogChange(const QString& kind, const char* what, const QString& item) override;

protected:
    TOLRptImportBaseForm(QWidget* owner, const char* name, const TImportInfo& info);

    // --- Hooks while the window is made ---

    virtual TUrWKDaten& Daten(); // whose tables Tables are: the open competition's
    // The handler has been read. May change it, InsertOnly and ImportDateiname.
    virtual void InitImportOptions() {}

    // --- Before a run ---

    // Asks, and tells when the tables can't be had. False: no run; else they are open for it.
    bool ConfirmRun();
    virtual bool DeletesFirst() const { return ImportHandler.ImportAction == iaNeu; }
    // What the run deletes before it takes the lines; the tables are open. The question names it.
    virtual TVerluste CountRecordsToDelete() { return {}; }
    // For a run that is repeated: nothing is deleted any more. Those who delete more than
    // ImportAction says forget that too.
    virtual void DisableDeletion();
    // With iaAddAlle: how many teams of the file are there already, and would then be there twice.
    // The tables are open, and Zeilen holds the file.
    virtual int CountDuplicateTeams() { return 0; }
    // With the other actions: what the file replaces or empties. The tables are open, and Zeilen
    // holds the file. By default its lines are taken as in a run, up to AfterImport, and those of
    // the Facts counted that aren't there any more; then all is taken back.
    virtual TVerluste CountOverwrittenValues();
    virtual TEnteredValues EnteredValues() { return {}; }
    virtual bool IsOwnExport() const {
        return !IsXMLImport();
    } // a list that the program has written

    // --- Hooks of each run, in this order. What they raise ends it, and the protocol says so ---

    virtual void RunImport();    // calls all the others; a run without a file does that itself
    virtual void InitImport() {} // resets the window's own counts
    virtual QString GetFehlerTitel() const; // above the rejected lines of a CSV file; native
    // The captions of the columns that the program itself writes, behind the label. A file that has
    // them in another order is refused.
    virtual QString GetCSVColumns() const { return {}; }
    virtual std::unique_ptr<TXMLImport> CreateXMLImport(); // with XMLTempFolder()
    virtual bool HasData() { return true; }                // for formats with lines that are none
    virtual bool AcceptFile() { return true; }             // else it has written why not
    // What people can do when every line is refused for that reason; native, empty without advice.
    virtual QString AdviceFor(const QString& reason) const { return {}; }
    static constexpr char AddMissingText[] =
        "Waehlen Sie \"Hinzufuegen und aendern\", dann kommt dazu, was noch fehlt.";
    virtual void BeforeImport() {} // deletes old data; Zeilen holds the file by now
    // One of these two goes through Zeilen, with RunSteps. Both count ImportAnz and call the next.
    virtual void ImportCSVFile();
    virtual void ImportTempLines();
    virtual bool AcceptLine(const TImportLine& line) { return true; } // else it is passed over
    virtual void ImportLine(const TImportLine& line) = 0;             // inside a batch
    virtual void AfterXMLImport() {}
    virtual void AfterImport() {}
    // These two also after a file that was refused or has no data.
    virtual void WriteTotals() {} // below the main count line
    virtual void WriteWarnings() {}

    // --- For the hooks ---

    void
    WriteLastImportLines(const TLastImportLines& lines); // at the end; a failure is in the protocol

    bool IsXMLImport() const { return ImportHandler.ImportTyp == TExportTyp::XML; }
    static QString XMLTempFolder();                   // for the temporary file of a reader
    TImportLine ParseLine(const QString& line) const; // in the format of Zeilen
    struct TDataLines {
        int Count;
        std::function<QString()> Next;
    };
    TDataLines DataLines() const; // all but a header, from the first one

    // For AcceptFile, before old data is given up: true when check takes one of the lines. Else the
    // protocol has them all with their reasons, as from TryLine.
    bool HasImportableLine(const QString& reason,
                           const std::function<void(const TImportLine& line)>& check);
    // All or none of them; see TImportTables::EmptyTables. It comes before any other deletion.
    void EmptyTables(const QStringList& tableNames);
    void DeleteRecords(TDataSet& table, const QVariantList& numbers); // of its first field
    // Calls step(0) to step(count - 1) and moves the progress bar. The steps run in batches, each
    // one transaction: they show no box and let no events through.
    void RunSteps(int count, const std::function<void(int index)>& step);
    // As TryImport. A failure cancels the edits of Tables, counts in ImportFehler and is written.
    bool TryLine(const QString& line, const QString& reason, const std::function<void()>& work);

    // --- The protocol. Texts are native ---

    void WriteTitel(const QString& text); // a header, and a blank line below it
    // The header "Ergebnis", with how many there were of that and how long it took.
    void WriteResultHead(const QString& label, int count, qint64 milliseconds);
    void WriteCaptionLine(const QString& first, const QString& second, const QString& third);
    void WriteCountLine(const QString& label, int first, int second = -1,
                        int third = -1); // -1: none
    void WriteCountLine(const QString& label, const TImportCounts& counts);
    // How many they are, and below it the first hundred, ten to a line.
    void WriteNumberList(const QString& label, const QStringList& numbers, int most = 100);
    // The same for longer texts: the first 25, each on its line.
    void WriteTextList(const QString& label, const QStringList& texts, int most = 25);
    void WriteItems(const QString& label, const QStringList& items, int perLine, int most);
    void WriteChanges(); // losses and renamings; for a Run of one's own
    static constexpr int AllItems = std::numeric_limits<int>::max();

    TImportInfo Info; // a derived window's constructor may replace it
    TImportTables Tables;
    TImportHandler ImportHandler{{}};
    QString ImportDateiname;
    QString txImportResult = "???"; // label of the main count line; native
    bool InsertOnly = false;        // its second count is of records found, not changed
    bool AsksBeforeOverwriting = false; // before a run, by CountOverwrittenValues
    bool HasFixedColumns = false;   // so that a CSV file that was cut off can be known, and refused
    int ColumnsPerGroup = 0;        // then its lines may end behind any group of that many columns
    bool ImportsEntries = false;    // of an event, which a list from XML may name: see ListEvent.h
    // For lists of any size: the lines from XML stay in their file, and Zeilen is empty.
    bool StreamsXML = false;
    int ImportFehler = 0, ImportInserts = 0, ImportAnz = 0, ImportUpdates = 0;

    // While a run works:
    QStringList Zeilen;                    // of a text file with its header, or the XML reader's
    std::unique_ptr<TXMLImport> XMLImport; // up to AfterXMLImport
    TWartebox* Wartebox = nullptr;

    void InitForm() override;
    void LinkTables() override;
    void CreateObjects() override;
    void AfterVisible() override;
    void RefreshReport() override;
    void WriteAll() override;

private:
    bool ConfirmWithFileInfo(const QString& question, bool isHarmless = false);
    bool ConfirmStart();
    bool OverwritesData() const; // also what is no news
    bool OpenAndLockTables();
    QString VerlusteQuestion(); // as a question; empty: nothing gets lost. The tables are open
    void ReadZeilen(); // without a protocol
    void PrepareRepetition();
    void ImportFile();
    void ReadCSVFile();
    bool ScanXMLFile();
    void ImportDataLines();
    void LogUnstorableNames(const QString& line);
    void LogUnreadableCells(); // cells of a text file
    static std::vector<TInconsistency> ReadInconsistencies();
    void LogNewInconsistencies(const std::vector<TInconsistency>& before); // those that are new

    // OLRptImportProtokoll.cpp
    // While the lines are taken they are kept: when all are refused for one reason, that is told
    // once.
    struct TErrorLine {
        QString Line, Reason;
        bool IsRejected; // the whole line
    };
    void AddErrorLine(const TErrorLine& error);
    void WriteErrorLines();
    void WriteSettingsBlock();
    void WriteScanResult(bool stopped);
    void WriteResult(qint64 milliseconds);
    void WriteAbortReason(const QString& error, bool isEncoding);
    void WriteCountColumns(const QString& label, const QStringList& columns);
    void WriteLeer(int count);

    struct TChanges {
        QString Label; // translated
        QStringList Items;
        int MaxItems = AllItems; // of them are written
    };

    bool LeerAnzeige = true; // the user has not yet agreed
    bool hasRun_ = false;
    bool isDeletionDisabled_ = false;
    std::vector<TChanges> changes_; // of the present run
    bool collectsErrors_ = false;
    std::vector<TErrorLine> errorLines_;
    TCSVFormat csvFormat_; // as the dialog left it
};
