// The list of intermediate results at up to ten radio controls, for each selected class and leg.
//
// Exports use the times and places that the list shows. A derived window that hides gb_Wieviele in
// its constructor neither reads nor writes the settings of this group.
#pragma once

#include "framework/controls/ZNListbox.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "results/rules/Ergebnisse.h"
#include "results/window/QVRptErgBase.h"
#include "speaker/intermediate/IntermediateResult.h"

class TQVRptErgSpKategorienForm : public TQVRptErgBaseForm {
public:
    TQVRptErgSpKategorienForm(QWidget* owner, int reportCode)
        : TQVRptErgSpKategorienForm(owner, "QVRptErgSpKategorienForm", reportCode) {}

    TZNGroupbox* gb_Wieviele;
    TZNRadioButton* rb_Alle;
    TZNRadioButton* rb_Gewertete;
    TZNRadioButton* rb_Erste;
    TZNIntegerEdit* fld_ErgAnz;
    TZNCheckbox* fld_KeineNAng;

    TZNCheckCombobox* fld_SelectLNr;
    TZNGroupbox* ControlsPanel; // edits the columns of one row of the selection
    TZNAdvancedListbox* fld_FunkPosten;
    TZNCombobox* fld_SortIndex;
    TZNButton* btn_SaveFunkPosten;
    TZNButton* btn_CancelFunkPosten;

    // --- Exports. A record is a runner, a group is a class and leg ---

    QString GetCSVHeader() override;
    QString GetCSVRecord(int idNr) override;
    QString WriteXMLGroup(int groupId) override;
    QString WriteXMLRecord(int idNr) override;

protected:
    TQVRptErgSpKategorienForm(QWidget* owner, const char* name, int reportCode);

    QString RadioIniSection = "Radio"; // section in SpResult.ini
    virtual void SaveSpResultCfg();

    void ReadSettings() override;
    void WriteSettings() override;
    void AfterShow() override;
    void FillAuswahl() override;
    void FillMemAuswahl() override;
    void CloseAuswahl() override;
    void RestoreSelections() override {} // FillMemAuswahl() reads them with the columns
    void SetErgListTitel() override;
    void AdjustColumnHeaders() override;
    void BeforeWrite() override;
    void WriteRecord(int groupId, TGridRecord row) override;
    void AfterWrite() override;
    bool FormKeyDown(QKeyEvent* e) override;

private:
    // A group of the list is a class and leg. Its id is also the key of its row in the selection.
    static constexpr int LegsInGroupId = 100;
    static int GroupId(int katNr, int lNr) { return katNr * LegsInGroupId + lNr; }

    void EnableWievieleFields();
    TIntermediateOptions Options() const;
    void FitColumnsToUsedControls();
    void WriteGroupHeader(const TRaceKat& kat, const TIntermediateResult& result);
    void WriteRow(const TIntermediateResult& result, const TIntermediateRow& row);
    QString GetCSVBahn(const TRaceTeam& staffel, const TRaceRunner& laeufer);

    // --- Selection: QVRptErgSpKategorienAuswahl.cpp ---

    void DefineAuswahl();
    void BuildControlsPanel();
    TRadioColumns RadioControlColumnsOf(TGridRecord row) const;
    QMap<QString, QString> RadioColumnTextsByIniKey() const;
    void EditColumns(TGridRecord row);
    void btn_SaveFunkPostenClick();
    void CloseControlsPanel();
    void tvReportAuswahlCustomDrawCell(TGridCell& cell) const;

    TKarteiTable& KatTypDB = AddTable(KatTyp::Table);
    TMemTable* AuswMemKat = nullptr;
    QHash<int, QString> katTypNames_;
    QSet<int> savedSelection_;
    // The columns of each class and leg as last stored in SpResult.ini; empty without a choice.
    QMap<QString, QString> storedChoices_;
    // The columns chosen in this window, kept while the rows are rebuilt.
    QMap<QString, QString> currentChoices_;
    int editedGroup_ = -1;

    TRptLabelListe storedColumns_; // as in the layout, before FitColumnsToUsedControls()
    std::vector<std::pair<int, int>> fittedPlaces_;

    // --- State of the last build ---

    struct TListed {
        const TIntermediateResult* Result = nullptr;
        const TIntermediateRow* Row = nullptr;
    };
    TRace race_;
    std::map<int, TIntermediateResult> results_; // by group
    QHash<int, TListed> listedRunners_;          // by runner
};
