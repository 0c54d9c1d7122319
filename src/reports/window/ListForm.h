// The base class of lists. A derived window declares its tables, selection and fields in its
// constructor. TListForm then opens and closes the tables, and writes lines and labels.
//
//     TKarteiTable& KatDB = AddTable(Kat::Table); // a member
//
//     TQVRptMldKategorienForm::TQVRptMldKategorienForm(QWidget* owner)
//         : TListForm(owner, "QVRptMldKategorienForm",
//                     {.Title = "Kategorien", .ReportId = 2010001, .Help = 2200}) {
//         DefineTableAuswahl(Kat::Table,
//                 {.Key = Kat::KatNr, .Without = ReserveKatNr, .SortBy = {Kat::KatNr}},
//                 {{Kat::KatNr, "Nr", 60}, {Kat::KatKurz, "Kurz", 120}});
//         SetRecordTable(KatDB, Kat::KatNr);
//         Fields({{Feld::AnzL, Number(KatDB, Kat::AnzL)},
//                 KatFelder(KatDB, KeyReaderForField(KatDB, Kat::KatNr))});
//     }
//
// This writes a line and a label for each selected row. A list with groups or several types of
// lines also declares Header() and Line(2), and overrides WriteRecord:
//
//     void WriteRecord(int katNr, TGridRecord) override {
//         if (!KatDB.Locate(Kat::KatNr, katNr)) return;
//         WriteHeader(katNr);
//         for (…each team…) {
//             WriteLine(1, team);
//             for (…each runner…) WriteLine(2, runner);
//         }
//     }
#pragma once

#include "data/schema/FieldNames.h"
#include "reports/window/BaseReport.h"
#include "reports/window/ListGroups.h"
#include "reports/window/ListState.h"
#include "reports/window/ReportFelder.h"
#include "tables/engine/KarteiTable.h"
#include "tables/memory/MemTable.h"

#include <list>
#include <map>

class TUrWKDaten;

struct TListInfo {
    QString Title = {}; // German, for MLText
    int ReportId = 0;
    int LabelId = 0; // 0: the same as ReportId
    int Help = 0;
    QSize Size = {}; // when the window is opened for the first time
};

struct TListAuswahl {
    QString Key;             // the key field of the rows, whose value WriteRecord gets
    QVariant Without = {};   // for a stored table: the key of a row to leave out
    QStringList SortBy = {}; // initial sort order, ascending
    QString Name = {};       // a click on this column's header sorts by Name and Vorname
    QString Vorname = {};
};

class TListForm : public TBaseReportForm {
public:
    void OpenTables() override;
    void OpenTablesForOutput() override;
    void CloseTables() override;
    // Writes the competition's name and, if LocateRecord finds the record, the fields of Label().
    void WriteLabelFields(int idNr) override;
    const std::map<int, TListFields>& DeclaredLines() const { return lines_; } // by layout

protected:
    TListForm(QWidget* owner, const char* name, const TListInfo& info = {});

    // --- Declarations. Call them in constructors or to initialise members ---

    void SetListInfo(const TListInfo& info); // keeps the former value of each field that isn't set

    // Adds a table for lines, labels, exports and the selection. It is always opened with this
    // index and without a filter text.
    TKarteiTable& AddTable(const QString& tableName, const QString& indexName = {});

    // Shows a stored table in the selection.
    TKarteiTable& DefineTableAuswahl(const QString& tableName, const TListAuswahl& auswahl,
                                     const std::vector<TGridColumnDef>& columns);
    // Lets the user select rows with these fields. Override FillMemAuswahl to create the rows.
    TMemTable& DefineMemAuswahl(const std::vector<TFieldDef>& fields, const TListAuswahl& auswahl,
                                const std::vector<TGridColumnDef>& columns);
    // Adds a row for teams without a club, if there are any. First define the selection of clubs
    // with DefineTableAuswahl. WriteRecord() gets NoClubGroupNr for this row.
    void DefineOhneVereinRow();
    // Shows the LNr in `column` as "2", or as "*2" for an extra runner.
    void ShowColumnAsLeg(const QString& column);
    // Adds a box with "Alle" and `entries` (German, for MLText) above the selection. It selects the
    // rows whose entry is ticked. entryNrOf returns the number of a row's entry, from 1.
    TZNCheckCombobox* AddSchnellauswahl(const char* name, const QString& hint,
                                        const QStringList& entries,
                                        std::function<int(TGridRecord row)> entryNrOf);

    // Sets the table whose records are shown as lines and labels.
    void SetRecordTable(TDataSet& table, const QString& keyField);
    // Adds a table with further fields for each line. `key` returns the key of the line's record in
    // this table. If there is no such record, the line isn't written. `key` can use the current
    // records of tables that were added before.
    void AddJoin(TDataSet& table, const QString& keyField, TListKey key);

    // Adds the fields to both Line(1) and Label().
    void Fields(const std::vector<TListField>& fields);
    TListFields& Line(int layout) { return lines_[layout]; }
    TListFields& Header() { return lines_[TReportFelder::Header]; } // of a group
    TListFields& Label() { return label_; }

    // Set it in the constructor if the window doesn't change its tables. Building the list then
    // copies the tables, so that exports and labels show the same data.
    bool CopiesTables = false;
    // Returns whether the tables are open for an output.
    bool IsOutput() const { return purpose_ == fpOutput; }

    // --- Hooks ---

    virtual TUrWKDaten&
    WKOrArchivDaten();             // the data object of the tables; by default the open competition
    virtual void FillMemAuswahl(); // fills the empty table of DefineMemAuswahl
    // Moves the tables of SetRecordTable() and AddJoin() to the records for this idNr.
    virtual bool LocateRecord(int idNr);

    // --- Functions for the hooks. Fields show the current records of the tables ---

    using TAuswahlValues = std::vector<std::pair<QString, QVariant>>;
    // Copies fields with the same names from each source in turn, and then sets `values`.
    void AppendAuswahlRow(std::initializer_list<TDataSet*> sources, const TAuswahlValues& values);

    void WriteLine(int layout, int idNr);
    void WriteHeader(int idNr);
    // Returns a line with the fields of Line(layout). Add more if needed, then call WriteList().
    TReportFelder BuildLine(int layout);
    void WriteOnLabel(const TListFields& fields, int occurrence = 0);
    TListFormats Formats() const;

    // --- Hooks of the base ---

    void InitForm() override;
    void HandleMessage(TZNMessage& message) override;
    void DefineLabelFields() override;
    void ReadSettings() override;
    void LinkTables() override;
    void FillAuswahl() override;
    void CloseAuswahl() override;
    QString CurrentWKIdentity() override;
    // Writes a line if LocateRecord finds the record.
    void WriteRecord(int idNr, TGridRecord row) override;
    void WriteAll() override; // calls WriteRecord for all records
    void RefreshReport() override;

private:
    enum TPurpose : quint8 { fpSelection, fpBuild, fpOutput };
    struct TListTable {
        TListTable(const QString& tableName, const QString& indexName)
            : Table({}, tableName), IndexName(indexName) {}
        TKarteiTable Table;
        QString IndexName;
    };
    struct TJoin {
        TDataSet* Table = nullptr;
        QString KeyField;
        TListKey Key = {};
    };
    struct TSchnellauswahl {
        TZNCheckCombobox* Box;
        QStringList Entries;
    };

    void SetUpAuswahl(TDataSet& table, const TListAuswahl& auswahl,
                      const std::vector<TGridColumnDef>& columns);
    bool LocateJoinedRecords();
    void AppendClubRows();

    TListInfo info_;
    std::list<TListTable> tables_;
    TPurpose purpose_ = fpSelection;
    std::unique_ptr<TListState> state_;  // copies of the tables from the last build
    std::list<TListState::TLink> links_; // connect the tables to state_ while they are open
    std::unique_ptr<TKarteiTable> storedAuswahl_;
    std::unique_ptr<TMemTable> memAuswahl_;
    std::vector<TSchnellauswahl> schnellauswahl_;
    TJoin records_;
    std::vector<TJoin> joins_;
    std::map<int, TListFields> lines_; // by layout
    TListFields label_;
};
