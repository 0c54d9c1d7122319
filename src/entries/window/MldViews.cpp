// The views of the entry window: switching between them, enabled controls, order and layouts.
#include "data/schema/FieldNames.h"
#include "entries/window/QVMldTeilnehmer.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "platform/files/IniFile.h"

namespace {

struct TViewTexts {
    int HelpContext;
    const char* DeleteConfirm;
    const char* Hint;
};
// Indexed by TView.
constexpr TViewTexts ViewTexts[] = {
    {2010, "Staffel wirklich loeschen?", "<F8>: Staffeln<->Laeufer"},
    {2090, "Verein wirklich loeschen?", ""},
    {2070, "Kategorie wirklich loeschen?", ""},
};

} // namespace

// --- Changing views ---

void TQVMldTeilnehmerForm::WorkGridFocusedViewChanged() {
    if (Creating) return;
    CloseClubPanel();
    CloseAdressPanel();
    const TView former = std::exchange(formerView_, View());
    // Another PC may have added clubs or payments.
    if (View() != vwTeiln) TBaseWorkForm::RefreshData();
    if (former == vwTeiln && View() != vwTeiln) LocateClubOrKatOfTeam();
    HandleViewChange();
    bezahlt_.reset();
    TBaseWorkForm::WorkGridFocusedViewChanged();
    UpdatePanels();
    FocusWorkGrid(); // a click on the tab has taken the focus
}

void TQVMldTeilnehmerForm::HandleViewChange() {
    const TViewTexts& texts = ViewTexts[View()];
    HelpContext = texts.HelpContext;
    txDeleteConfirm = MLText(texts.DeleteConfirm);
    ShowDefaultHint();
    UseAutoIncIdNr = View() == vwTeiln; // users number clubs and classes themselves
    spWorkBottom->setVisible(View() == vwTeiln && fld_ShowBottomSlider->isChecked());
    spKatTyp->setVisible(View() == vwKat);
}

void TQVMldTeilnehmerForm::ShowDefaultHint() {
    WriteHint(ViewTexts[View()].Hint);
}

void TQVMldTeilnehmerForm::LocateClubOrKatOfTeam() {
    if (!WorkDB.Active() || WorkDB.IsEmpty()) return;
    const QString field = View() == vwClub ? Teiln::ClubNr : Teiln::KatNr;
    const QVariant nr = WorkDB.FieldByName(field).Value();
    if (!nr.isNull()) (View() == vwClub ? ClClubDB : KlKatDB).Locate(field, nr);
}

void TQVMldTeilnehmerForm::UpdatePanels() {
    if (View() == vwTeiln) {
        ShowTeilnSt();
        ShowAdresse();
    }
    if (View() == vwKat) {
        spKatTyp->Show(KlKatDB);
    } else {
        ShowClubDetails();
    }
}

void TQVMldTeilnehmerForm::HandleFocusedTeilnChange() {
    if (Creating || View() != vwTeiln) return;
    teamBezahlt_ = 0;
    ShowDefaultHint(); // replaces a hint about the former team
    UpdateDetailsVisibility();
    UpdatePanels();
}

void TQVMldTeilnehmerForm::HandleFocusedClubChange() {
    if (!Creating && View() == vwClub) ShowClubDetails();
}

void TQVMldTeilnehmerForm::HandleFocusedKatChange() {
    if (!Creating && View() == vwKat) spKatTyp->Show(KlKatDB);
}

// --- What is enabled ---

void TQVMldTeilnehmerForm::EnableOwnControls() {
    const bool isTeiln = View() == vwTeiln;
    spWorkLeft->setEnabled(true);
    mpTeiln->setVisible(isTeiln);
    miNeuerClub->setVisible(isTeiln);
    miClubAdressen->setVisible(View() == vwClub);
    miGroupBy->setEnabled(isTeiln && !Geaendert());
    for (QWidget* control : std::initializer_list<QWidget*>{miVakant, miNextChip, miMoveKat,
                                                            fld_ChipSuchen, miChipSystem}) {
        control->setEnabled(!Geaendert());
    }
    UpdateDetailsVisibility();
    EnableArchivControls();
    EnablePanels();
}

void TQVMldTeilnehmerForm::CheckZeitFormat() {
    if (fld_ZeitAbs->WKZeitAbs()) fld_ZeitFormat->CheckAbsolutFormat();
}

// --- Order ---

void TQVMldTeilnehmerForm::GroupByChanged() {
    GroupByChoice(*tvWorkGridDB, *fld_GroupBy);
}

// --- Layouts ---

void TQVMldTeilnehmerForm::ReadGridLayout() {
    TBaseWorkForm::ReadGridLayout();
    for (TZNSlidePanel* panel : DetailPanels()) {
        if (panel) panel->ReadFromIni(FormIniDateiName);
    }
    const IniFile ini(FormIniDateiName);
    if (!ini.SectionHasKeys(spWorkBottom->objectName())) spWorkBottom->SetIsOpen(false);
}

void TQVMldTeilnehmerForm::SaveGridLayout() {
    TBaseWorkForm::SaveGridLayout();
    if (!SaveLayout) return;
    for (TZNSlidePanel* panel : DetailPanels()) {
        if (panel) panel->WriteToIni(FormIniDateiName);
    }
}

void TQVMldTeilnehmerForm::RestoreOrgGridLayout() {
    TBaseWorkForm::RestoreOrgGridLayout();
    for (TZNSlidePanel* panel : std::initializer_list<TZNSlidePanel*>{spClubDetails, spKatTyp}) {
        panel->SetOpenedSize(panel->MinOpenedSize());
    }
    SetBottomHeight(BottomPanel->height());
}

void TQVMldTeilnehmerForm::CheckSlidePanels() {
    TBaseWorkForm::CheckSlidePanels();
    for (TDetailPanel* panel : DetailPanels()) {
        if (panel) panel->ShrinkIfTooWide();
    }
}

// `columns` lists the columns in their order. "-" hides a column. "+" shows it only for late
// entries: before the day of the race there are no bib numbers, payments and rented cards.
void TQVMldTeilnehmerForm::SetColumnLayout(bool isNachmeldung) {
    const auto apply = [&](TZNGridView& view, const QString& columns) {
        const TGridUpdate update(view);
        int position = 0;
        for (const QString& column : columns.split(' ')) {
            const bool isLate = column.startsWith('+');
            const bool visible = !column.startsWith('-') && (isNachmeldung || !isLate);
            const QString field = column.mid(column[0].isLetter() ? 0 : 1);
            SetColumnOrder(view.FindColumn(field), visible, position);
        }
    };
    apply(*tvWorkGridDB, "IdNr +StartNr KatNr StBez ClubNr IstStartgeld +Bezahlt -StBlock -AKKen "
                         "-Num1 -Num2 -Num3 -Text1 -Text2 -Text3");
    apply(*tvTeilnSt, "LNr Name Vorname Jgg Maennlich ChipNr -ChipNrBck +MietChip -AdressIdNr "
                      "-DBIdNr -IOFIdNr");
    FocusWorkGrid();
}
