// The window "Berichts-Layouts verwalten", which compares the layout files of two folders and
// copies the ticked ones.
#pragma once

#include "framework/dialogs/ZNVerzEdit.h"
#include "framework/work/BaseWork.h"
#include "reports/editors/files/LayoutFiles.h"

// The edit for a folder. It is reddish if the folder contains files that can't be copied.
class TLayoutVerzEdit : public TZNVerzEdit {
public:
    TLayoutVerzEdit();
    void ShowRefused(bool refused);
};

class TOLExtrasReportsForm : public TBaseWorkForm {
public:
    explicit TOLExtrasReportsForm(QWidget* owner);

    TLayoutVerzEdit* fld_QuellVerz;
    TLayoutVerzEdit* fld_ZielVerz;
    TZNButton* btn_SwitchVerz;
    TZNRadioButton* rb_Reports;
    TZNRadioButton* rb_Labels;
    TZNGridView* const tvLayouts;
    TZNButton* btn_Start;
    TZNButton* btn_SelectAll;
    TZNButton* btn_SelectNone;

protected:
    void InitForm() override { HelpContext = 7090; }
    void ReadSettings() override;
    void WriteSettings() override;
    void LinkTables() override {}
    void OpenTables() override {}
    void CloseTables() override {}
    void AfterShow() override { SyncBands(); }
    void AfterVisible() override { ListLayouts(); }
    void OptimizeWorkGrid() override;

private:
    void BuildTopPanel();
    TLayoutVerzEdit* AddVerzEdit(QGridLayout* grid, int column, const char* name,
                                 const QString& caption);
    void DefineLayoutColumns();
    void AddQuellOrZielColumns(const QString& side, const QString& caption);
    void BuildBottomPanel();
    QString ReadVerzOrWarn(const char* key);

    void ListLayouts();
    void UpdateFehlerAndStartButton();
    void UpdateCounts();
    void SyncBands();
    void StyleCell(TGridCell& cell) const;
    const TLayoutFolders::TPair& FilePairOf(TGridRecord record) const;
    std::vector<TGridRecord> AllLayoutRecords() const; // from top to bottom
    bool IsTicked(TGridRecord record) const;

    void SetAllTicked(bool ticked);
    void SwapQuelleAndZiel();
    void btn_StartClick();

    TLayoutFolders folders_; // result of the last comparison
};
