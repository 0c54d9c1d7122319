#include "finish/manual/RunnerEntryForm.h"

#include "base/Abort.h"
#include "data/competition/QVWKDaten.h"
#include "data/rules/times/RaceDay.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/ConfirmVerluste.h"

namespace {

constexpr int StartNrDigits = 6;
constexpr int LegDigits = 2;
constexpr int ZeitLength = 11;
constexpr int BarMargin = 6;
constexpr auto DeletionHint = "<-> loescht die gespeicherte Zeit";

template <class Edit>
Edit* AddEdit(TControlPlace to, const char* name, const QString& caption, int width, int length) {
    auto* const edit = AddLabeled<Edit>(to, name, caption);
    edit->setFixedWidth(width);
    edit->MaxLength = length;
    return edit;
}

} // namespace

TRunnerEntryForm::TRunnerEntryForm(QWidget* owner, const char* name, const TListInfo& info,
                                   const QString& zeitCaption)
    : TLogForm(owner, name, info) {
    // Moves BottomPanel to the bottom of the window, below the panel of XtraChoice.
    WorkPanel->Items->removeWidget(BottomPanel);
    WorkPanel->Items->addWidget(BottomPanel);
    BottomPanel->Items->setContentsMargins(BarMargin, BarMargin, BarMargin, BarMargin);
    BottomPanel->Items->setSpacing(BarMargin);
    BottomPanel->show();
    fld_StartNr =
        AddEdit<TZNIntegerEdit>(BottomPanel, "fld_StartNr", "Startnummer", 80, StartNrDigits);
    fld_LNr = AddEdit<TZNIntegerEdit>(BottomPanel, "fld_LNr", "QV_Strecke", 50, LegDigits);
    fld_Ziel = AddEdit<TZNWKZeitEdit>(BottomPanel, "fld_Ziel", zeitCaption, 110, ZeitLength);
    fld_Ziel->setToolTip(DeletionHint);

    fld_StartNr->OnExit = [this] { ConfirmOrClearFormerValues(); };
    OnEnterKey(fld_StartNr, [this] { FocusEdit(fld_LNr); });
    OnEnterKey(fld_LNr, [this] { fld_Ziel->isEnabled() ? FocusEdit(fld_Ziel) : Save(); });
    OnEnterKey(fld_Ziel, [this] { Save(); });
    XtraChoice.OnChosen = [this] { Save(); };
    focusWatch_ =
        Connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* focused) {
            if (focused && BottomPanel->isAncestorOf(focused)) XtraChoice.Hide();
        });
}

void TRunnerEntryForm::FocusEdit(TZNCustomEdit* edit) {
    edit->setFocus();
    edit->selectAll();
}

void TRunnerEntryForm::ClearZiel(bool deletesZielOnSave) {
    isZielDeleted_ = deletesZielOnSave;
    fld_Ziel->setPlaceholderText(deletesZielOnSave ? "-" : "");
    fld_Ziel->ClearValue();
}

void TRunnerEntryForm::ClearTypedValues() {
    entryNr_ = {};
    isRefused_ = false;
    if (fld_Ziel->isEnabled()) ClearZiel();
}

QStringList TRunnerEntryForm::TypedValues() const {
    if (!fld_Ziel->isEnabled()) return {}; // the edit shows the clock
    if (!fld_Ziel->text().isEmpty()) return {fld_Ziel->text()};
    return isZielDeleted_ ? QStringList("-") : QStringList();
}

QString TRunnerEntryForm::TypedValuesText(const QVariant& startNr) const {
    QStringList texts = TypedValues();
    if (!texts.isEmpty()) texts.prepend(MLText("Startnummer") + ' ' + startNr.toString());
    return texts.join(", ");
}

// Handles values that were typed for another bib number. If Save() has refused them, discards them.
// Otherwise asks whether they belong to the new number.
void TRunnerEntryForm::ConfirmOrClearFormerValues() {
    const QVariant former = std::exchange(entryNr_, fld_StartNr->Value());
    if (former.isNull() || former == entryNr_) return;
    const QString entry = TypedValuesText(former);
    if (std::exchange(isRefused_, false)) {
        if (!entry.isEmpty()) WriteMessage(ErrorMark + MLText("Nicht gespeichert:") + ' ' + entry);
        ClearTypedValues();
        entryNr_ = fld_StartNr->Value();
    } else if (!entry.isEmpty()) {
        PostCall(this, [this, former, entry] {
            const QString question =
                MLText("Noch nicht gespeichert: %1\\\\nGehoert das jetzt zu Startnummer %2? "
                       "Speichern Sie es sonst zuerst mit <Eingabe>.")
                    .arg(entry, fld_StartNr->text());
            if (FrageNein(this, FormCaption, question)) return;
            fld_StartNr->SetValue(entryNr_ = former);
            FocusEdit(fld_StartNr);
        });
    }
}

// --- Hooks ---

bool TRunnerEntryForm::FormKeyDown(QKeyEvent* e) {
    if (e->key() != Qt::Key_Minus || !fld_Ziel->hasFocus()) return TLogForm::FormKeyDown(e);
    ClearZiel(true);
    return true;
}

void TRunnerEntryForm::StoreOrgGridLayout() {
    XtraChoice.StoreOrgLayout();
}

void TRunnerEntryForm::ReadGridLayout() {
    TLogForm::ReadGridLayout();
    spReportLeft->SetIsOpen(true);
    XtraChoice.ReadGridLayout();
}

void TRunnerEntryForm::SaveGridLayout() {
    TLogForm::SaveGridLayout();
    XtraChoice.SaveLayout();
}

void TRunnerEntryForm::ApplyZeitFormat() {
    Settings.MarkAsShown();
    fld_Ziel->ConvertToWKNullzeit(AktWK()->NullZeit); // the typed time remains the same moment
    SetZeitEditFormat(fld_Ziel);
}

void TRunnerEntryForm::AfterVisible() {
    ReportWriter.WriteLog(" ");
    ShowStatusHint("Benutzen Sie den num. Tastenblock und <Enter>");
    FocusGrid();
}

void TRunnerEntryForm::CloseQuery(bool& canClose) {
    canClose =
        ConfirmVerluste(this, FormCaption, "Wollen Sie wirklich das Fenster schliessen?",
                        TypedValuesText(entryNr_.isNull() ? fld_StartNr->Value() : entryNr_));
}

void TRunnerEntryForm::FocusGrid() {
    FocusEdit(fld_StartNr);
}

void TRunnerEntryForm::FreeObjects() {
    disconnect(focusWatch_);
}

// --- Saving ---

void TRunnerEntryForm::Save() {
    ClearDlgFehler();
    if (!XtraChoice.IsShown()) FocusEdit(fld_StartNr);
    entryNr_ = fld_StartNr->Value();
    isRefused_ = true;
    OpenTables();
    ApplyNewSettingsAndAbortIfTyped();
    SaveEntry();
    ClearTypedValues();
    FocusEdit(fld_StartNr);
    XtraChoice.Hide();
}

// If the time settings have changed, applies them. If the user typed the finish time under the
// former settings, also aborts the command, so that he checks this time. A time from the clock
// stays valid.
void TRunnerEntryForm::ApplyNewSettingsAndAbortIfTyped() {
    const bool isTyped = fld_Ziel->isEnabled();
    if (!isTyped && !Settings.IsCurrent()) ApplyZeitFormat();
    if (!isTyped) return;
    Settings.AbortIfOutdated(this, [this] {
        ApplyZeitFormat();
        FocusEdit(fld_Ziel);
    });
}

void TRunnerEntryForm::CheckInputs(std::initializer_list<QWidget*> required) {
    if (IsEditFormatFehler(fld_Ziel)) Abort();
    for (QWidget* control : required) CheckEingabe(control);
    CheckDlgFehler();
}

void TRunnerEntryForm::RejectInputAndAbort(QWidget* control, const QString& text) {
    SetDlgFehler(control, text);
    if (auto* edit = dynamic_cast<TZNCustomEdit*>(control)) FocusEdit(edit);
    CheckDlgFehler();
    Abort();
}

int TRunnerEntryForm::LocateTeamAndCheckLeg() {
    if (!TeilnDB.Locate(Teiln::StartNr, fld_StartNr->Value())) {
        entryNr_ = {};
        RejectInputAndAbort(fld_StartNr, "Startnummer unbekannt");
    }
    if (!KatDB.Locate(Kat::KatNr, TeilnDB.FieldByName(Teiln::KatNr).Value())) {
        RejectInputAndAbort(fld_StartNr, "Kategorie unbekannt");
    }
    const int anzL = KatDB.FieldByName(Kat::AnzL).AsInteger();
    if (anzL == 1 && fld_LNr->IsNull()) return 1;
    CheckEingabe(fld_LNr);
    CheckDlgFehler();
    if (!fld_LNr->CheckBereich(1, anzL)) {
        RejectInputAndAbort(fld_LNr, MLText("Anzahl Strecken dieser Kategorie:") + ' ' +
                                         QString::number(anzL));
    }
    return fld_LNr->Value().toInt();
}

void TRunnerEntryForm::CheckZielIsTyped() {
    if (!IsZielTyped())
        RejectInputAndAbort(fld_Ziel, MLText("Eingabe fehlt") + ". " + MLText(DeletionHint));
}

void TRunnerEntryForm::LocateRunnerOrAbort(int leg) {
    XtraChoice.LocateRunnerOrAbort(TeilnDB, TeilnStDB, KatDB, ClubDB, leg);
}

int TRunnerEntryForm::TypedZeitWithDeducedDay(int start) const {
    const int zeit = fld_Ziel->Wert();
    return fld_Ziel->WKZeitAbs() ? TRaceDay(*AktWK()).WithDeducedDay(zeit, start) : zeit;
}
