// The lists "Archiv - Teilnehmer nach Vereinen" and "nach Kategorien": the runners of each selected
// club or class, under a header with the number of runners.
#pragma once

#include "archive/lists/OLRptArchivTeilnBase.h"

class TOLRptArchivTeilnGruppenForm : public TOLRptArchivTeilnBaseForm {
public:
    void OpenTables() override;

protected:
    using TOLRptArchivTeilnBaseForm::TOLRptArchivTeilnBaseForm;

    // Sets the table of the groups: clubs or classes. Its key field must also exist in the runners'
    // table and in the user's selection.
    void SetGruppenTable(TDataSet& table) { gruppenDB_ = &table; }
    QString WithCount(const QString& name) const; // for the header: "OLG Altdorf  (3)"

    void BeforeWrite() override;
    void WriteRecord(int nr, TGridRecord row) override;
    void AfterRefresh() override { zeilen_.clear(); }

private:
    struct TZeile {
        int IdNr;
        TReportFelder Felder;
    };

    TDataSet* gruppenDB_ = nullptr;
    std::map<int, std::vector<TZeile>> zeilen_; // by group, while the report is built
    int count_ = 0;                             // runners in the group that is being written
};

class TOLRptArchivTeilnClubsForm : public TOLRptArchivTeilnGruppenForm {
public:
    explicit TOLRptArchivTeilnClubsForm(QWidget* owner);
};

class TOLRptArchivTeilnKategorienForm : public TOLRptArchivTeilnGruppenForm {
public:
    explicit TOLRptArchivTeilnKategorienForm(QWidget* owner);

protected:
    void FillMemAuswahl() override;

private:
    TKarteiTable& KatTypDB = AddTable(ArKatTyp::Table);
};
