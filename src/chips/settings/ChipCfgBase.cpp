#include "chips/settings/ChipCfgBase.h"

#include "base/Abort.h"
#include "chips/card/ChipSatz.h"
#include "data/competition/QVWKDaten.h"
#include "data/dialogs/ConfirmNullzeit.h"
#include "data/rules/times/Nullzeit.h"
#include "framework/basics/ZNML.h"

namespace {

constexpr int FieldWidth = 180;
constexpr int ShortWidth = 120;
constexpr int ZeitLength = 10;
constexpr int Indent = 20;
constexpr int ZielFunkposten = 1; // value of ZielpostenTyp

constexpr TWKZeitFormat Genauigkeiten[] = {SSMMSS, SSMMSSZ, SSMMSSHH};

int PrecisionIndex(TWKZeitFormat format) {
    return format >= MMMSSHH ? 2 : HasWKZeitFraction(format) ? 1 : 0;
}

} // namespace

TChipCfgBaseForm::TChipCfgBaseForm(QWidget* owner, const char* name) : TBaseDlgForm(owner, name) {
    const auto addGroup = [this](const char* groupName, const QString& caption) {
        TZNGroupbox* group = AddGroup(Items, groupName, caption);
        group->SetUserCanFold(false);
        return group;
    };
    gb_Nullzeit = addGroup("gb_Nullzeit", "Nullzeit");
    QFormLayout* rows = AddFormRows(gb_Nullzeit->Items);
    fld_nzDatum = AddRow<TZNDateEdit>(rows, "fld_nzDatum", "Datum");
    fld_Nullzeit = AddRow<TZNWKZeitEdit>(rows, "fld_Nullzeit", "Nullzeit");
    fld_nzDatum->setFixedWidth(ShortWidth);
    fld_Nullzeit->setFixedWidth(ShortWidth);
    fld_Nullzeit->SetWKZeitAbs(true);
    fld_Nullzeit->SetWKNullzeit(0);
    fld_Nullzeit->MaxLength = ZeitLength;

    rows = AddFormRows(addGroup("gb_Zeitmessung", "Zeitmessung")->Items);
    fld_WKDauer = AddRow<TZNCombobox>(rows, "fld_WKDauer", "Dauer des Wettkampfs", FieldWidth);
    fld_Genauigkeit = AddRow<TZNCombobox>(rows, "fld_Genauigkeit", "Genauigkeit", FieldWidth);

    gb_Ziel = addGroup("gb_Ziel", "Zielzeit");
    fld_PunchZielzeit = AddCheckbox(gb_Ziel, "fld_PunchZielzeit", "Zielstempel verwenden",
                                    "Ohne Zielstempel kommt die Zielzeit aus der Zeitnahme.");
    fld_PunchZielzeit->OnClick = [this] { EnableControls(); };
    auto* sources = new QVBoxLayout;
    sources->setContentsMargins(Indent, 0, 0, 0);
    gb_Ziel->Items->addLayout(sources);
    rb_ZielChip = AddRadioButton(sources, "rb_ZielChip", "Zielstempel auf dem Chip");
    rb_ZielFunk = AddRadioButton(sources, "rb_ZielFunk", "Zielstempel vom Funkposten");
}

void TChipCfgBaseForm::AllowNullzeit(bool allow) {
    gb_Nullzeit->setEnabled(allow);
    fld_nzDatum->RightButton()->setVisible(allow);
}

void TChipCfgBaseForm::TranslateForm() {
    fld_WKDauer->addItems({MLText("Bis 24 Stunden"), MLText("Mehr als 24 Stunden")});
    fld_Genauigkeit->addItems(
        {MLText("Sekunden"), MLText("Zehntelsekunden"), MLText("Hundertstelsekunden")});
}

void TChipCfgBaseForm::InitData() {
    TQVWKDaten& wk = *AktWK();
    wk.ReadWKCfg();
    shown_ = wk.Settings();
    const TChipOptions& options = wk.ChipOptions;
    fld_nzDatum->SetDate(wk.NzDatum.date());
    // Shows no zero time without a date, since it has no meaning then.
    fld_Nullzeit->SetWert(wk.NzDatum.isValid() ? wk.NullZeit : Zeit::Keine);
    fld_WKDauer->setCurrentIndex(options.WKDauerSI == WKDauerUeber24h ? 1 : 0);
    fld_Genauigkeit->setCurrentIndex(PrecisionIndex(options.WKCalcZeitFormat));
    fld_PunchZielzeit->setChecked(options.PunchZielzeit);
    (options.ZielpostenTyp == ZielFunkposten ? rb_ZielFunk : rb_ZielChip)->setChecked(true);
    EnableControls();
}

void TChipCfgBaseForm::EnableControls() {
    rb_ZielChip->setEnabled(fld_PunchZielzeit->isChecked());
    rb_ZielFunk->setEnabled(fld_PunchZielzeit->isChecked());
}

void TChipCfgBaseForm::ValidateData() {
    if (!gb_Nullzeit->isEnabled()) return;
    CheckEingabe(fld_nzDatum);
    CheckEingabe(fld_Nullzeit);
    if (!fld_nzDatum->IsNull() && !fld_nzDatum->IsValid())
        SetFehler(fld_nzDatum, "Datum fehlerhaft");
    CheckFehler();
    if (!ConfirmNullzeitChange(this, *AktWK(), fld_Nullzeit->Wert())) Abort();
    if (!ConfirmDateChange(this, *AktWK(), fld_nzDatum->Date())) Abort();
}

void TChipCfgBaseForm::CopyOptionsTo(TChipOptions& options) const {
    options.WKDauerSI = fld_WKDauer->currentIndex() == 1 ? WKDauerUeber24h : 0;
    options.WKCalcZeitFormat = Genauigkeiten[fld_Genauigkeit->currentIndex()];
    options.PunchZielzeit = fld_PunchZielzeit->isChecked();
    options.ZielpostenTyp = options.PunchZielzeit && rb_ZielFunk->isChecked() ? ZielFunkposten : 0;
    options.ChipOptionsOK = true;
}

// Reads the settings again first, since other PCs may have changed them. If storing fails, restores
// the former settings, so that all PCs evaluate cards in the same way.
void TChipCfgBaseForm::SaveData() {
    TQVWKDaten& wk = *AktWK();
    wk.ReadWKCfg();
    const auto formerSettings = std::tuple(wk.NzDatum, wk.NullZeit, wk.ChipOptions);
    auto undo = qScopeGuard([&] {
        if (AktWK() == &wk) std::tie(wk.NzDatum, wk.NullZeit, wk.ChipOptions) = formerSettings;
    });
    if (gb_Nullzeit->isEnabled()) {
        wk.NzDatum = fld_nzDatum->Date().startOfDay();
        wk.NullZeit = fld_Nullzeit->Wert();
    }
    CopyOptionsTo(wk.ChipOptions);
    wk.MergeChangesOfOtherPCs(shown_);
    StoreWKCfgAndShiftTimes(wk, std::get<1>(formerSettings), HelpContext);
    undo.dismiss();
    DoCheckFps = wk.ChipOptions.ZielpostenTyp == ZielFunkposten;
    auto [nzDatum, nullzeit, options] = formerSettings;
    options.ChipOptionsOK = true;
    const bool isChanged =
        std::tie(nzDatum, nullzeit, options) != std::tie(wk.NzDatum, wk.NullZeit, wk.ChipOptions);
    if (isChanged) wk.CheckStempelZeiten(options);
}
