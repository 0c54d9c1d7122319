// The panels for club, address and class type beside the archive's grid.
#include "archive/window/OLArchivBearbeiten.h"

void TOLArchivBearbeitenForm::BuildPanels() {
    spClub = Named("spClub", new TClubPanel(*this, ClubDB, AdressDB));
    spAdresse = Named("spAdresse", new TAdressPanel(*this, AdressDB));
    spKatTyp = Named("spKatTyp", new TKatTypPanel(*this, KatTypListeDB));

    auto* area = new QHBoxLayout;
    area->setSpacing(0);
    WorkPanel->Items->insertLayout(WorkPanel->Items->indexOf(WorkGrid), area, 1);
    area->addWidget(WorkGrid, 1);
    for (TDetailPanel* panel : Panels()) {
        area->addWidget(panel);
        panel->IsAlwaysEnabled = true;
    }

    spClub->OnShown = [this] { EnablePanels(); };
    spClub->btn_CloseClub->OnClick = [this] { ClosePanelIfSaved(*spClub); };
    spAdresse->btn_CloseAdresse->OnClick = [this] { ClosePanelIfSaved(*spAdresse); };
    spClub->btn_NeuerClub->OnClick = [this] {
        tvWorkGridDB->FocusColumn(&tvWorkGridDB->Column(ArTeiln::ClubNr));
        spClub->BeginNewClub();
        EnableControls();
    };
}

// --- Opening and closing ---

TDetailPanel& TOLArchivBearbeitenForm::AdresseOrClubPanel() const {
    if (View() == vwClub) return *spClub;
    return *spAdresse;
}

void TOLArchivBearbeitenForm::TogglePanel(TDetailPanel& panel) {
    EnablePanels(); // restores the menu item's tick, which the click has changed
    panel.isHidden() ? OpenPanel(panel) : ClosePanelIfSaved(panel);
}

void TOLArchivBearbeitenForm::OpenPanel(TDetailPanel& panel) {
    if (View() == vwTeiln) {
        const char* const field = &panel == spClub ? ArTeiln::ClubNr : ArTeiln::AdressIdNr;
        tvWorkGridDB->FocusColumn(&tvWorkGridDB->Column(field));
    }
    panel.show();
    panel.Show(ActiveTable());
    EnablePanels();
}

void TOLArchivBearbeitenForm::ClosePanelIfSaved(TDetailPanel& panel) {
    if (!CheckGeaendert()) return;
    panel.Close();
    EnablePanels();
    FocusWorkGrid();
}

void TOLArchivBearbeitenForm::UpdatePanels() {
    if (View() == vwKat) return spKatTyp->Show(KlKatDB);
    spClub->Show(ActiveTable());
    if (View() == vwTeiln) spAdresse->Show(WorkDB);
}

void TOLArchivBearbeitenForm::EnablePanels() {
    const auto enable = [this](TMenuToggle* toggle, const TDetailPanel& panel) {
        toggle->setChecked(!panel.isHidden());
        toggle->setEnabled(panel.isHidden() || !Geaendert());
    };
    enable(miClubEdit, *spClub);
    enable(miAdresse, AdresseOrClubPanel());
    spClub->btn_CloseClub->setEnabled(!Geaendert());
    spAdresse->btn_CloseAdresse->setEnabled(!Geaendert());
    spClub->btn_NeuerClub->setEnabled(!spClub->IsNewRecord());
}

// --- Focus ---

// Moves the focus from the grid through all open panels and back. If none is open, opens one.
void TOLArchivBearbeitenForm::FocusNextPanel() {
    if (!WorkGrid->ActiveView()->CommitAndCloseEditor()) return;
    if (std::ranges::all_of(Panels(), &QWidget::isHidden)) OpenPanel(AdresseOrClubPanel());
    TDetailPanel* next = nullptr;
    for (TDetailPanel* panel : Panels()) {
        if (!next && !panel->isHidden()) next = panel;
        if (panel->isAncestorOf(focusWidget())) next = nullptr;
    }
    next ? next->FocusFirstEdit() : FocusWorkGrid();
}

// If the focus is in a panel, leaves it there: the check may have moved the focus to a field with
// an error.
void TOLArchivBearbeitenForm::FocusAfterCheck() {
    for (const TDetailPanel* panel : Panels()) {
        if (panel->isAncestorOf(focusWidget())) return;
    }
    TBaseWorkForm::FocusAfterCheck();
}

// --- Layouts ---

void TOLArchivBearbeitenForm::ReadGridLayout() {
    TBaseWorkForm::ReadGridLayout();
    for (TDetailPanel* panel : Panels()) {
        panel->ReadFromIni(FormIniDateiName);
        panel->SetIsOpen(true);
    }
}

void TOLArchivBearbeitenForm::SaveGridLayout() {
    TBaseWorkForm::SaveGridLayout();
    for (TDetailPanel* panel : Panels()) panel->WriteToIni(FormIniDateiName);
}

void TOLArchivBearbeitenForm::RestoreOrgGridLayout() {
    TBaseWorkForm::RestoreOrgGridLayout();
    SetGridOrderForMode();
    for (TDetailPanel* panel : Panels()) panel->SetOpenedSize(panel->MinOpenedSize());
}

void TOLArchivBearbeitenForm::CheckSlidePanels() {
    TBaseWorkForm::CheckSlidePanels();
    for (TDetailPanel* panel : Panels()) panel->ShrinkIfTooWide();
}
