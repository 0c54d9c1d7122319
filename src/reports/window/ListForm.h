// The base of lists: a report window that is declared in its constructor. From tables, selection
// and fields it serves linking, opening, closing, lines, labels and the fields that labels offer.
//
//     TKarteiTable& KatDB = AddTable(Kat::Table); // a member
//
//     TQVRptMldKategorienForm::TQVRptMldKategorienForm(QWidget* owner)
//         : TListForm(owner, "QVRptMldKategorienForm",
//                     {.Title = "Kategorien", .ReportId = 2010001, .Help = 2200}) {
//         DefineTableAuswahl(Kat::Table, {.Key = Kat::KatNr, .Without = ReserveKatNr, .SortBy =
//         {Kat::KatNr}},
//                 {{Kat::KatNr, "Nr", 60}, {Kat::KatKurz, "Kurz", 120}});
//         SetRecordTable(KatDB, Kat::KatNr);
//         Fields({{Feld::AnzL, Number(KatDB, Kat::AnzL)},
//                 KatFelder(KatDB, KeyFromField(KatDB, Kat::KatNr))});
//     }
//
// That gives a line for each selected row and a label for each line. A list with groups or several
// kinds of lines declares Header() and Line(2) too, and says in WriteRecord what follows what:
//
//     void WriteRecord(int katNr, TGridRecord) override {
//         if (!KatDB.Locate(Kat::KatNr, katNr)) return;
//         WriteHeader(katNr);
//         for (…each team…) {
//             WriteLine(1, team);
//             for (…each runner…) WriteLine(2, runner);
//         }
//     }
//
// A derived window goes on declaring where its base has ended. Every hook of TBaseReportForm can
// still be overridden.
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
    QString Title = {}; // native
    int ReportId = 0;
    int LabelId = 0; // without one the labels have the report's
    int Help = 0;
    QSize Size = {}; // when it is opened for the first time
};

struct TListAuswahl {
    QString Key;             // tells the rows apart; WriteRecord gets its value
    QVariant Without = {};   // of a stored table: the key of a row that is left out
    QStringList SortBy = {}; // at first, upwards
    QString Name = {};       // a click on the head of this column sorts by it and the next one
    QString Vorname = {};
};

class TListForm : public TBaseReportForm {
public:
    void OpenTables() override;
    void OpenTablesAsBuilt() override;
    void CloseTables() override;
    // The competition's name and, when LocateRecord finds the record, the fields of Label().
    void WriteLabelFields(int idNr) override;
    const std::map<int, TListFields>& DeclaredLines() const { return lines_; } // by layout

protected:
    TListForm(QWidget* owner, const char* name, const TListInfo& info = {});

    // --- Declarations, for constructors and the initial values of members ---

    void SetListInfo(const TListInfo& info); // what it leaves out stays as it is

    // A table that is open while lines, labels, exports or the rows of the selection are made. It
    // is opened in the order of that index and without a filter text, whatever the last run left.
    TKarteiTable& AddTable(const QString& tableName, const QString& indexName = {});

    // The selection shows a stored table,
    TKarteiTable& DefineTableAuswahl(const QString& tableName, const TListAuswahl& auswahl,
                                     const std::vector<TGridColumnDef>& columns);
    // or rows with these fields, which AppendAuswahlRows makes.
    TMemTable& DefineMemAuswahl(const std::vector<TFieldDef>& fields, const TListAuswahl& auswahl,
                                const std::vector<TGridColumnDef>& columns);
    // After that of clubs: a row for the teams without one, if there are any. WriteRecord gets
    // NoClubGroupNr (data/race/ListClub.h).
    void AddOhneVereinRow();
    void ShowColumnAsLeg(const QString& column); // it holds SortLNr and shows "2" or "*2"
    // A box above the selection with "Alle" and these native entries. It selects the rows whose
    // entry is ticked; entryOf counts them from 1.
    TZNCheckCombobox* AddSchnellauswahl(const char* name, const QString& hint,
                                        const QStringList& entries,
                                        std::function<int(TGridRecord row)> entryOf);

    // The table whose records are the lines of layout 1 and the labels,
    void SetRecordTable(TDataSet& table, const QString& keyField);
    // and the records of other tables without which there is no such line, found in this order.
    void AddJoin(TDataSet& table, const QString& keyField, TListKey key);

    void Fields(const std::vector<TListField>& fields); // of both Line(1) and Label()
    TListFields& Line(int layout) { return lines_[layout]; }
    TListFields& Header() { return lines_[TReportFelder::Header]; } // of a group
    TListFields& Label() { return label_; }

    // Set in constructors of lists with exports or labels that only read their tables: a build
    // copies them, and the outputs find them as they were then.
    bool CopiesTables = false;
    bool IsOutput() const { return purpose_ == fpOutput; } // that the tables are open for

    // --- Hooks ---

    virtual TUrWKDaten& Daten();       // whose tables these are: the open competition's
    virtual void AppendAuswahlRows();  // to the empty DefineMemAuswahl
    virtual bool LocateRecord(int idNr); // moves the tables of Records and Join

    // --- For the hooks to call. Fields read the records that the tables stand on ---

    using TAuswahlValues = std::vector<std::pair<QString, QVariant>>;
    // Fields are copied by their names from each source in turn; then the values are set.
    void AppendAuswahlRow(std::initializer_list<TDataSet*> sources, const TAuswahlValues& values);

    void WriteLine(int layout, int idNr);
    void WriteHeader(int idNr);
    // With its declared fields, for more by hand; its WriteList puts it into the report.
    TReportFelder BuildLine(int layout);
    void WriteOnLabel(const TListFields& fields, int index = 0);
    TListStyle Style() const;

    // --- Hooks of the base ---

    void InitForm() override;
    void HandleMessage(TZNMessage& message) override;
    void DefineLabelFields() override;
    void ReadSettings() override;
    void LinkTables() override;
    void FillAuswahl() override;
    void CloseAuswahl() override;
    QString SelectionsWKIdentity() override;
    void WriteRecord(int idNr, TGridRecord row) override; // a line, when LocateRecord finds it
    void WriteAll() override;                             // so for all Records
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
    std::unique_ptr<TListState> state_;  // of the last build
    std::list<TListState::TLink> links_; // of the tables to it, while they are open
    std::unique_ptr<TKarteiTable> storedAuswahl_;
    std::unique_ptr<TMemTable> memAuswahl_;
    std::vector<TSchnellauswahl> schnellauswahl_;
    TJoin records_;
    std::vector<TJoin> joins_;
    std::map<int, TListFields> lines_; // by layout
    TListFields label_;
};
