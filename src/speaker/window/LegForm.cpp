#include "speaker/window/LegForm.h"

#include "data/competition/QVWKDaten.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/IniFile.h"
#include "results/window/NotstartChoice.h"

TLegForm::TLegForm(QWidget* owner, const char* name, const QString& topic)
    : TRaceForm(owner, name, "tvKat"), topic_(topic) {
    tvWorkGridDB->NoDataText = "Keine Staffel in dieser Kategorie";
    TopPanel->show();
    TopPanel->Items->setContentsMargins(6, 4, 6, 4);
    TopPanel->Items->setSpacing(6);
    fld_SuchStartNr = AddControl<TZNIntegerEdit>(TopPanel, "fld_SuchStartNr");
    fld_SuchStartNr->setToolTip("Schnellsuche: Startnummer <Enter>");
    fld_SuchStartNr->setFixedWidth(80);
    fld_SuchStartNr->LeftButton()->SetImage(&ImageModul().imlEditButtons, 0);
    fld_SuchStartNr->LeftButton()->OnClick = [this] { FocusTypedStartNr(); };
    fld_SuchStartNr->OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        handled = e->key() == Qt::Key_Return || e->key() == Qt::Key_Enter;
        if (handled) FocusTypedStartNr();
    };

    const auto refresh = [this] { RefreshData(); };
    fld_AuswKat = AddControl<TZNCombobox>(TopPanel, "fld_AuswKat");
    fld_AuswKat->setToolTip("Kategorie, die angezeigt werden soll");
    fld_AuswKat->OnChange = refresh;
    fld_AuswLNr = AddControl<TZNSpinEdit>(TopPanel, "fld_AuswLNr");
    fld_AuswLNr->setToolTip("Strecke, die angezeigt werden soll");
    fld_AuswLNr->setFixedWidth(80);
    fld_AuswLNr->SetRange(1, MaxLegs);
    fld_AuswLNr->SetStepOnly(true);
    fld_AuswLNr->OnChange = refresh;
    FormSettings.Bind(fld_AuswLNr, topic + "Leg", 1, objectName());
    fld_NotstartAmEnde = AddNotstartAmEndeChoiceSavedInWK(TopPanel, refresh);
    fld_NameLayout->OnChange = refresh;

    KatzeitTimer.setInterval(std::chrono::seconds(1));
    KatzeitTimer.setTimerType(Qt::PreciseTimer); // skips no second
    Connect(&KatzeitTimer, &QTimer::timeout, this, [this] { UpdateKatzeitClocks(); });
}

void TLegForm::ReadSettings() {
    TRaceForm::ReadSettings();
    storedKat_ = IniFile(FormIniDateiName).ReadString(objectName(), topic_ + "Class");
}

void TLegForm::WriteSettings() {
    TRaceForm::WriteSettings();
    if (fld_AuswKat->count() == 0) return;
    IniFile ini(FormIniDateiName);
    ini.WriteString(objectName(), topic_ + "Class", fld_AuswKat->currentText());
    ini.Save();
}

void TLegForm::FreeObjects() {
    KatzeitTimer.stop();
    TRaceForm::FreeObjects();
}

// If the chosen class was renamed, it stays chosen.
void TLegForm::FillKatList(const TRaceKats& kats) {
    const QScopedValueRollback byProgram(Creating, true);
    const QVariant chosen = fld_AuswKat->currentData();
    fld_AuswKat->clear();
    for (const TRaceKat& kat : kats) fld_AuswKat->addItem(kat.KatKurz, kat.KatNr);
    const int index = chosen.isValid() ? fld_AuswKat->findData(chosen)
                                       : fld_AuswKat->findText(storedKat_, Qt::MatchFixedString);
    fld_AuswKat->setCurrentIndex(std::max(index, 0));
}

void TLegForm::RefreshKatChoice() {
    SetNotstartAmEndeChoiceFromWK(*fld_NotstartAmEnde);
    const TRaceKats kats = Tables.ReadKats();
    FillKatList(kats);
    if (kats.empty()) return;
    const QScopedValueRollback byProgram(Creating, true);
    fld_AuswLNr->SetRange(1, kats[fld_AuswKat->currentIndex()].AnzL);
}

int TLegForm::ChosenKatNr() const {
    const QVariant katNr = fld_AuswKat->currentData();
    return katNr.isValid() ? katNr.toInt() : -1;
}

void TLegForm::HandleChangedRaceKats() {
    const QVariant chosenKat = fld_AuswKat->currentData();
    FillKatList(Race.Kats);
    fld_AuswKat->currentData() == chosenKat ? SetTitle(ChoiceText()) : Rebuild();
}

QString TLegForm::ChoiceText() const {
    return fld_AuswKat->currentText() + ' ' + MLText("Lnr") + ' ' + QString::number(ChosenLNr());
}

void TLegForm::FocusTypedStartNr() {
    fld_SuchStartNr->selectAll();
    const int startNr = fld_SuchStartNr->Value().toInt();
    if (startNr <= 0) return;
    if (!FindStartNr(startNr)) return ShowFehler(this, "Startnummer unbekannt");
    fld_SuchStartNr->ClearValue();
    FocusWorkGrid();
}

TZNTextEdit* TLegForm::AddReadOnlyEdit(TControlPlace place, const char* name, const QString& hint,
                                       int width) {
    auto* const field = AddControl<TZNTextEdit>(place, name);
    field->setToolTip(hint);
    field->setReadOnly(true);
    field->setFocusPolicy(Qt::NoFocus);
    field->setFixedWidth(width);
    return field;
}

void TLegForm::AddClockFields(TControlPlace place) {
    constexpr int clockWidth = 80;
    fld_KatZeit =
        AddReadOnlyEdit(place, "fld_KatZeit", "Laufende Zeit dieser Kategorie", clockWidth);
    fld_KatZeitLNr =
        AddReadOnlyEdit(place, "fld_KatZeitLNr", "Laufende Zeit auf dieser Strecke", clockWidth);
    fld_KatZeitDiff =
        AddReadOnlyEdit(place, "fld_KatZeitDiff", "Rueckstand zur fuehrenden Staffel", clockWidth);
    fld_AnzFertig = AddReadOnlyEdit(place, "fld_AnzFertig",
                                    "Anzahl Staffeln, die diese Strecke beendet haben", 45);
    for (QLineEdit* field : {fld_KatZeit, fld_KatZeitLNr, fld_KatZeitDiff, fld_AnzFertig}) {
        field->setAlignment(Qt::AlignRight);
    }
}

void TLegForm::ShowClocks(const TRaceTexts::TClocks& clocks) {
    fld_KatZeit->setText(clocks.KatZeit);
    fld_KatZeitLNr->setText(clocks.LegZeit);
    fld_KatZeitDiff->setText(clocks.Diff);
}
