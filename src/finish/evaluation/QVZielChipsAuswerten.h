// "Chips auswerten": lists all read cards, and shows the punches of the focused one for correction.
//
// Saving checks the card again (CorrectCardAndGetRunnerIdNr).
#pragma once

#include "finish/evaluation/CardGrid.h"
#include "finish/evaluation/PunchPanel.h"
#include "framework/work/BaseWork.h"
#include "framework/work/ShownTimeSettings.h"

class TQVZielChipsAuswertenForm : public TBaseWorkForm {
public:
    explicit TQVZielChipsAuswertenForm(QWidget* owner);

    TPunchPanel* Punches;
    TZNMenuItem *miStempelWerten, *miCodeKontrolle, *miPostenWerten;

    void CheckupdateForm(); // reads all cards again, unless there are unsaved changes

    void miInsertClick() override { Punches->InsertPunch(); }
    void miDeleteClick() override { Punches->RemovePunch(); }

protected:
    void InitForm() override;
    void OpenTables() override {}
    void CloseTables() override { tables_.Close(); }
    void FreeObjects() override { tables_.Close(); }
    void AfterVisible() override;

    void RefreshData() override;
    void PostRecord() override;
    void CancelRecord() override;
    void SetGeaendert(bool geaendert) override;
    void EnableOwnControls() override;
    void UpdateZeitColumn() override;
    void tvWorkGridDBEditKeyDown(QKeyEvent* e, bool& handled) override;
    void HandleMessage(TZNMessage& message) override;

private:
    void HandleFocusedCardChange();
    void ShowFocusedCard();
    bool TryShowFocusedCard();
    void DiscardAndAbortIfSettingsChanged();

    TCardTablesOfForm tables_{this};
    TShownTimeSettings shownSettings_; // the settings for the typed times
    TGridRecord edited_ = TGridRecord::None;
    bool isFilling_ = false;
};
