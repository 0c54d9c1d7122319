// The window that repairs a competition or an archive; its report is the log of the run.
//
// A run mends each table in place, copies its records into a new table of the present layout and
// the chosen order of texts, and puts all new tables in the places of the old ones.
#pragma once

#include "data/backup/Reparatur.h"
#include "data/competition/WKDatenAllg.h"
#include "data/competition/WKMount.h"
#include "reports/window/BaseReport.h"

// A data object on a folder whose tables may not open. Of its settings it has what can be read.
template <class TDaten>
class TRepairDaten : public TDaten {
public:
    void Create(const QString& wkVerz) override {
        this->SetAktDBVersion();
        this->aktWKVerz = wkVerz;
        this->SetDirectories();
        CheckMount(wkVerz);
        this->InitWKDBList();
        if (!RunUnattended(std::chrono::seconds(1), [this] { this->ReadWKCfg(); })) {
            this->Bez = QDir(wkVerz).dirName();
        }
    }
};

class TOLRptWKReparierenBaseForm : public TBaseReportForm {
public:
    TZNButton* btn_Start;
    TZNCombobox* fld_LocaleId;
    TZNProgressbar* Progressbar;

    void OpenTables() override {}
    void CloseTables() override {}
    void EnableControls(bool enable) override;

protected:
    TOLRptWKReparierenBaseForm(QWidget* owner, const char* name);

    virtual void OpenRepairWK() = 0; // makes WKDaten, a TRepairDaten
    virtual void CreateTempWK() = 0; // sets TempWKVerz and makes all tables there, empty
    virtual void InitRepairRec(TDataSet& table, const QString& tableName) = 0; // its defaults
    virtual void AfterRepair() {} // a run has succeeded

    void InitForm() override;
    void InitStatusLine() override;
    void LinkTables() override {}
    void CreateObjects() override;
    void AfterVisible() override;
    void CheckInput() override;
    void DoRefresh() override;
    void RefreshReport() override;
    void WriteAll() override;
    void AfterRefresh() override;

    std::unique_ptr<TUrWKDaten> WKDaten;
    QString TempWKVerz;

private:
    void FillLocales();
    void btn_StartClick();
    void Repair();
    void RepairTableStructure(TReparatur& repair, const QString& tableName);
    void CopyTableData(TReparatur& repair, const QString& tableName);
    void TakeOver(TReparatur& repair);
    void WritePhase(const QString& title);
    void WriteTime(const QString& text);
    void StepProgress(const QString& status);

    bool WKRepairing = false;
    bool WKRepairOK = false;
};
