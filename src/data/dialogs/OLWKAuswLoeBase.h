// The base of the dialogs that select and delete competitions or archives. It shows the root folder
// and a list of its competitions or archives.
#pragma once

#include "data/competition/DatenVerz.h"
#include "framework/controls/ZNPanels.h"
#include "framework/dialogs/BaseDlg.h"
#include "framework/dialogs/ZNVerzEdit.h"
#include "framework/grid/ZNAuswahlGrid.h"
#include "tables/memory/MemTable.h"

class TOLWKAuswLoeBaseForm : public TBaseDlgForm {
public:
    TZNMenuPanel* TopPanel;
    TZNVerzEdit* fld_AktDatenVerz;
    TZNLabel* fld_IsRemote;
    TZNButton* btn_Switch; // shows the last root folder in the network, or the local one again
    TZNButton* btn_RestoreGrid;
    TZNAuswahlGrid* fld_WKListe;
    TZNAuswahlView* tvWKListe;

protected:
    TOLWKAuswLoeBaseForm(QWidget* owner, const char* name, const TDataKind& art);

    // Derived forms must call these functions first if they override them.
    void InitForm() override;
    void InitData() override;
    void AfterShow() override;
    void FreeObjects() override;

    // Reads the competitions of the root folder, and moves to the one last open.
    void ReadWKListe();
    // Returns the folder of the focused row, or throws EAbort. Marks a missing root folder as
    // wrong.
    QString SelectedWKVerzOrAbort();

    const TDataKind& Kind;
    QString NeuaktDatenVerz; // the root folder of the list
    QString NeuWKVerz;       // what the user has chosen, while OK runs

private:
    void AddTopPanel();
    void AddGrid();
    void ShowInitialDatenVerz();
    void UpdateListForDatenVerz();
    void AcceptTypedDatenVerz();
    void CheckDatenVerz();
    void ShowIsRemote();
    void SwitchBetweenLocalAndRemote();
    void RestoreDefaultGridLayout();
    void DistinguishSameNames();
    void FocusLastWK();
    void ReportMissingVerz(const QString& verz);

    TMemTable WKListDB;
    bool isRemote_ = false;
};
