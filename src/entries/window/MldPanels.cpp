// Opens and closes the panels for club, address and class type.
#include "data/rules/StaffelTables.h"
#include "data/schema/FieldNames.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridLookup.h"

void TQVMldTeilnehmerForm::ConnectPanelEvents() {
    spClubDetails->btn_NeuerClub->OnClick = [this] { miNeuerClubClick(); };
    spClubDetails->btn_CloseClub->OnClick = [this] { btn_CloseClubClick(); };
    spClubDetails->OnShown = [this] { EnablePanels(); };
    spAdresse->btn_CloseAdresse->OnClick = [this] { btn_CloseAdresseClick(); };
    spAdresse->IsShared = [this] { return IsAdresseSharedInTeam(TeilnStDB); };
}

void TQVMldTeilnehmerForm::EnablePanels() {
    const bool isStored = !Geaendert();
    spClubDetails->btn_CloseClub->setEnabled(isStored);
    spAdresse->btn_CloseAdresse->setEnabled(isStored);
    spClubDetails->btn_NeuerClub->setEnabled(!spClubDetails->IsNewRecord());
    miNeuerClub->setEnabled(!spClubDetails->IsNewRecord());
    for (TMenuToggle* toggle : {miClubDetails, miClubAdressen}) {
        toggle->setEnabled(isStored || spClubDetails->isHidden());
    }
    miAdresse->setEnabled(isStored || spAdresse->isHidden());
    for (TZNGraphicButton* button : {btn_MoveUp, btn_MoveDown, btn_XtraInsert, btn_XtraDelete}) {
        button->setEnabled(isStored);
    }
}

// --- Club ---

void TQVMldTeilnehmerForm::ShowClubDetails() {
    spClubDetails->Show(View() == vwClub ? ClClubDB : WorkDB);
}

void TQVMldTeilnehmerForm::OpenClubPanel() {
    if (View() == vwTeiln) tvWorkGridDB->FocusColumn(&tvWorkGridDB->Column(Teiln::ClubNr));
    spClubDetails->show();
    ShowClubDetails();
}

void TQVMldTeilnehmerForm::BeginNewClub(const QString& name) {
    if (View() != vwTeiln || spClubDetails->IsNewRecord()) return;
    EditRecordOrAbort(WorkDB);
    OpenClubPanel();
    miClubDetails->setChecked(true);
    spClubDetails->BeginNewClub(name);
    EnableControls();
}

void TQVMldTeilnehmerForm::BeginNewClubIfConfirmed(const QString& name) {
    const auto& clubs =
        static_cast<const TGridLookupProperties&>(tvWorkGridDB->Column(Teiln::ClubNr).Properties());
    // Finds a club whose name has the same beginning, since most typing errors come later.
    TGridRecord similar = TGridRecord::None;
    for (qsizetype n = name.size(); n > 2 && similar == TGridRecord::None; --n) {
        similar = clubs.FindByBeginning(name.left(n));
    }
    QString question = name + '\n' + MLText("Soll dieser Verein neu angelegt werden?");
    if (similar != TGridRecord::None) {
        question += '\n' + MLText("Aehnlich heisst: %1").arg(clubs.Text(similar));
    }
    if (!FrageNein(this, "Verein unbekannt", question)) {
        if (IGridEditor* const editor = tvWorkGridDB->Editor()) editor->SelectAll();
        return;
    }
    tvWorkGridDB->DiscardEditorInput(); // the panel will enter the new club's number
    BeginNewClub(name);
}

void TQVMldTeilnehmerForm::miClubDetailsClick() {
    const TMenuToggle* toggle = View() == vwClub ? miClubAdressen : miClubDetails;
    if (!toggle->isChecked()) return btn_CloseClubClick();
    OpenClubPanel();
    EnableControls();
}

void TQVMldTeilnehmerForm::btn_CloseClubClick() {
    if (!CheckGeaendert()) {
        (View() == vwClub ? miClubAdressen : miClubDetails)->setChecked(true);
        return;
    }
    CloseClubPanel();
    EnableControls();
    if (spAdresse->isHidden()) FocusWorkGrid();
}

void TQVMldTeilnehmerForm::CloseClubPanel() {
    spClubDetails->Close();
    for (TMenuToggle* toggle : {miClubDetails, miClubAdressen}) toggle->setChecked(false);
}

// --- Address ---

void TQVMldTeilnehmerForm::ShowAdresse() {
    if (!IsEditingDetail()) spAdresse->Show(TeilnStDB);
}

void TQVMldTeilnehmerForm::miAdresseClick() {
    if (!miAdresse->isChecked()) return btn_CloseAdresseClick();
    TZNGridColumn& column = tvTeilnSt->Column(TeilnSt::AdressIdNr);
    if (column.Visible()) tvTeilnSt->FocusColumn(&column);
    spAdresse->show();
    spAdresse->Show(TeilnStDB);
    EnableControls();
}

void TQVMldTeilnehmerForm::btn_CloseAdresseClick() {
    const bool canClose = CheckGeaendert();
    miAdresse->setChecked(!canClose);
    if (!canClose) return;
    CloseAdressPanel();
    EnableControls();
}

void TQVMldTeilnehmerForm::CloseAdressPanel() {
    spAdresse->Close();
    miAdresse->setChecked(false);
}
