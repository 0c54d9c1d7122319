// Repairs a competition or an archive. Copies all readable records into new tables, with the
// current structure and the chosen sort order. Then replaces the old tables. The report lists every
// record that was lost or may be wrong.
#pragma once

#include "data/backup/TableRepair.h"
#include "data/competition/WKDatenAllg.h"
#include "data/competition/WKMount.h"
#include "reports/window/BaseReport.h"

// A data object for a folder with damaged tables. It contains the settings that can still be read.
template <class TDaten>
class TRepairDaten : public TDaten {
public:
    void Create(const QString& wkVerz) override {
        this->SetAktDBVersion();
        this->aktWKVerz = wkVerz;
        this->SetDirectories();
        CheckMount(wkVerz);
        this->InitWKDBList();
        if (!RunUnattended(LockWait, [this] { this->ReadWKCfg(); })) {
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

    virtual void OpenRepairWK() = 0; // sets WKDaten to a TRepairDaten
    virtual TRepairSchema Art() const = 0;
    virtual QString LostSettingsText() const = 0; // the settings that the user has to enter again
    virtual void AfterRepair() {}                 // called after a successful repair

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

private:
    void FillLocales();
    void btn_StartClick();
    void Repair();
    void ReplaceOldTablesOrAbort(TTableRepair& repair);
    void WriteBefund(const QString& tableName, const TTableRepair::TTableResult& befund);
    void WriteNotice(const QString& text);
    void ReportLostSettings();
    void WritePhaseTitle(const QString& title);
    void WriteTimeLine(const QString& text);
    void StepProgress(const QString& status);

    bool WKRepairing = false;
    bool WKRepairOK = false;
};
