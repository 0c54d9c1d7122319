// The base of all import runs: a report window that runs an import and shows its protocol.
//
// The window opens after the import's dialog, and its report id is the dialog's window code. It
// asks for confirmation and runs the import. "Aktualisieren" repeats the import, but deletes
// nothing. A wrong, damaged or empty file changes nothing.
//
// All imports follow these rules:
// - They change only values that the file contains: see TImportLine::OverwritesField and
// StatedFields.h.
// - A number in the file identifies a record only if the name fits too: see NamedRecords.h.
// - A list that this program has exported replaces all stored values, since users edit it in a
//   spreadsheet. From other lists, only what has changed since their last import is applied, so
//   that changes in this program stay: see LastImportLines.h.
// - They delete only if the user has chosen that, and only unused records.
// - The protocol lists each deleted and each renamed record: LogDeletion(), LogRenaming().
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
    QString Title; // German, not translated
    int ReportId = 0;
    int Help = 0;
};

// Values that users have entered: the kind of data, and a text with the record, field and value.
using TEnteredValues = std::set<std::pair<TVerluste::TArt, QString>>;

struct TInconsistency;

class TOLRptImportBaseForm : public TBaseReportForm, public IImportProtokoll {
public:
    void OpenTables() override; // opens and locks Tables
    void CloseTables() override;
    void WriteErrorLine(const QString& line, const QString& reason) override;
    void LogDeletion(const QString& kind, const QString& name) override;
    void LogRenaming(const QString& kind, const QString& from, const QString& to) override;
    void LogChange(const QString& kind, const char* what, const QString& item) override;

protected:
    TOLRptImportBaseForm(QWidget* owner, const char* name, const TImportInfo& info);

    // --- Hooks while the window is made ---

    virtual TUrWKDaten& WKOrArchivDaten(); // owner of Tables; by default the open competition
    // Called after ImportHandler was read. May change ImportHandler, InsertOnly and
    // ImportDateiname.
    virtual void InitImportOptions() {}

    // --- Before a run ---

    bool ConfirmStartAndLockTables();
    virtual bool DeletesFirst() const { return ImportHandler.ImportAction == iaNeu; }
    virtual TVerluste CountRecordsToDelete() { return {}; }
    // Called before an import is repeated: the repetition must delete nothing. Override it if
    // settings other than ImportAction cause deletions.
    virtual void DisableDeletion();
    // For iaAddAlle: returns how many teams of the file exist already and would be duplicated.
    virtual int CountAlreadyEnteredTeams() { return 0; }
    // Counts the stored values that the file would replace or clear. Not called for iaAddAlle. By
    // default, runs the import, counts the EnteredValues() that are then missing, and undoes the
    // import.
    virtual TVerluste CountUpdateVerluste();
    virtual TEnteredValues EnteredValues() { return {}; }
    // All CSV files are exports of this program.
    virtual bool IsOwnExport() const { return !IsXMLImport(); }

    // --- Hooks of each run, in this order. An exception ends the run and is logged ---

    virtual void RunImport();    // calls all other hooks; override it for a run without a file
    virtual void InitImport() {} // resets the counts of the derived window
    virtual QString GetFehlerTitel() const; // German heading above the rejected lines of a CSV file
    // Returns the column captions of this program's export. The import rejects a file that has them
    // in another order.
    virtual QString GetExportCSVColumns() const { return {}; }
    virtual std::unique_ptr<TXMLImport> CreateXMLImport(); // pass XMLTempFileFolder() to the reader
    // Returns whether the file has a valid record. If not, may log the reasons.
    virtual bool HasValidRecordsOrLogErrors() { return true; }
    // An override that rejects the file must write the reason to the protocol.
    virtual bool AcceptFile() { return true; }
    // Returns German advice for the user if all lines are rejected for this reason, or an empty
    // text.
    virtual QString AdviceFor(const QString& reason) const { return {}; }
    static constexpr char AddMissingText[] =
        "Waehlen Sie \"Hinzufuegen und aendern\", dann kommt dazu, was noch fehlt.";
    virtual void BeforeImport() {} // deletes old data; Zeilen is filled already
    // Both functions call AcceptLine() and ImportLine() for each line, and count the lines in
    // ImportAnz.
    virtual void ImportCSVFile();
    virtual void ImportTempLines();
    virtual bool AcceptLine(const TImportLine& line) { return true; } // false skips the line
    virtual void ImportLine(const TImportLine& line) = 0;             // runs within a transaction
    virtual void AfterXMLImport() {}
    virtual void AfterImport() {}
    // The next two are also called if the file was rejected or has no data.
    virtual void WriteTotals() {} // below the main count line
    virtual void WriteWarnings() {}

    // --- For the hooks ---

    // Call this at the end of an import. Logs errors in the protocol.
    void WriteLastLinesFile(const TLastImportLines& lines);

    bool IsXMLImport() const { return ImportHandler.ImportTyp == TExportTyp::XML; }
    TImportLine ParseLine(const QString& line) const; // `line` is one of Zeilen
    struct TDataLines {
        int Count;
        std::function<QString()> Next;
    };
    TDataLines DataLines() const; // without the header

    // Returns whether `check` accepts at least one line of the file. If not, writes each line to
    // the protocol, with the reason that `check` passed to Reject(), or with `reason` if `check`
    // threw an exception without calling Reject(). Call this in AcceptFile().
    bool HasImportableLineOrReport(const QString& reason,
                                   const std::function<void(const TImportLine& line)>& check);
    // See TImportTables::EmptyTables. Call it before any other deletion.
    void EmptyTables(const QStringList& tableNames);
    // `numbers` are values of the table's first field.
    void DeleteRecords(TDataSet& table, const QVariantList& numbers);
    // Calls step(0) to step(count - 1) in batches, and moves the progress bar. Each batch is one
    // transaction, and runs unattended (Unattended.h).
    void RunStepsInBatches(int count, const std::function<void(int index)>& step);
    // Runs `work` like CatchRejection(). If `work` fails, discards the edits of Tables, writes
    // `line` and the reason to the protocol, and returns false.
    bool TryLine(const QString& line, const QString& reason, const std::function<void()>& work);

    // --- The protocol. Texts are German and get translated ---

    void WriteTitel(const QString& text); // with a blank line below
    // Writes the heading "Ergebnis", the count with its label, and the duration.
    void WriteResultHead(const QString& label, int count, qint64 milliseconds);
    void WriteCaptionLine(const QString& first, const QString& second, const QString& third);
    // A count of -1 leaves its column empty.
    void WriteCountLine(const QString& label, int first, int second = -1, int third = -1);
    void WriteCountLine(const QString& label, const TImportCounts& counts);
    // Both write the count, and below it the first items: ten numbers or one text on each line.
    void WriteNumberList(const QString& label, const QStringList& numbers, int maxItems = 100);
    void WriteTextList(const QString& label, const QStringList& texts, int maxItems = 25);
    void WriteItems(const QString& label, const QStringList& items, int perLine, int maxItems);
    void WriteLoggedChanges(); // losses and renamings; call it if you override RunImport()
    static constexpr int AllItems = std::numeric_limits<int>::max();

    TImportInfo Info; // a derived window's constructor may replace it
    TImportTables Tables;
    TImportHandler ImportHandler{{}};
    QString ImportDateiname;
    QString txImportResult = "???";     // German label of the main count line
    bool InsertOnly = false;            // existing records stay; ImportUpdates counts those found
    bool AsksBeforeOverwriting = false; // the question shows CountUpdateVerluste()
    bool HasFixedColumns = false;       // rejects a CSV file that was cut off
    int ColumnsPerGroup = 0;            // if > 0, a line may end after any group of so many columns
    bool ImportsEntries = false;        // warns if an XML list is of another event: see ListEvent.h
    // Set this if XML lists may be too long for the memory. Then the import reads one line at a
    // time, and Zeilen stays empty.
    bool StreamsXML = false;
    int ImportFehler = 0, ImportInserts = 0, ImportAnz = 0, ImportUpdates = 0;

    // Valid only during a run:
    QStringList Zeilen; // lines of a CSV file with its header, or of the XML reader
    std::unique_ptr<TXMLImport> XMLImport; // until AfterXMLImport() has returned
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
    bool NeedsOverwriteQuestion() const;
    bool LockTablesOrReport();
    QString VerlusteQuestion();
    void ReadZeilen(); // for the question before a run
    void ReplaceUnrepeatableAction();
    void ImportFile();
    void ReadCSVFile();
    bool ReadXMLFile();
    void ImportDataLines();
    void LogUnstorableNames(const QString& line);
    void LogUnreadableCells(); // of a CSV file
    static std::optional<std::vector<TInconsistency>> TryFindWKInconsistencies();
    void LogNewInconsistencies(const std::vector<TInconsistency>& before);

    // OLRptImportProtokoll.cpp
    // Rejected lines are collected during the import. If all lines are rejected for the same
    // reason, the protocol shows the reason only once.
    struct TErrorLine {
        QString Line, Reason;
        bool IsRejected; // rejected by TryLine(), not only reported
    };
    void AddErrorLine(const TErrorLine& error);
    void WriteErrorLines();
    void WriteSettingsBlock();
    void WriteScanResult(bool isFaulty);
    void WriteResult(qint64 milliseconds);
    void WriteAbortedProtokoll(const QString& error, bool isEncodingError);
    void WriteCountColumns(const QString& label, const QStringList& columns);
    void WriteLeer(int count);

    struct TChanges {
        QString Label; // translated
        QStringList Items;
        int MaxItems = AllItems; // the others are only counted
    };

    bool LeerAnzeige = true; // true until the user has confirmed the run
    bool hasRun_ = false;
    bool isDeletionDisabled_ = false;
    std::vector<TChanges> changes_; // of the current run
    bool collectsErrors_ = false;
    std::vector<TErrorLine> errorLines_;
    TCSVFormat csvFormat_; // chosen in the dialog
};
