/*
 * Shows the settings dialog of the competition's chip system, and brings stored finish times in
 * line with changed options. RegisterChipCallbacks hands both functions to TQVWKDaten as hooks.
 * The check runs on one TStempelZeiten, which reads cards through a callback; the callback returns
 * the finish under the current options together with the one under the former options.
 */
#include "chips/settings/ChipSettings.h"

#include "base/Abort.h"
#include "chips/card/ChipSatz.h"
#include "chips/settings/QVDazeCfg.h"
#include "chips/settings/QVSICfg.h"
#include "data/rules/times/StempelZeiten.h"
#include "data/schema/FieldNames.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/dialogs/ZNWarteDlg.h"

namespace {

TQVWKDaten::TChipDialogResult EditChipOptions(QWidget* owner, const TZNGraphicButton* item,
                                              bool allowNullzeit) {
    TFormPtr<TChipCfgBaseForm> dialog;
    if (AktWK()->ChipSystem == TChipSystem::SportIdent) {
        dialog = TFormPtr<TChipCfgBaseForm>(CreateForm<TQVSICfgForm>(owner));
    } else {
        dialog = TFormPtr<TChipCfgBaseForm>(CreateForm<TQVDazeCfgForm>(owner));
    }
    dialog->AllowNullzeit(allowNullzeit);
    if (item) CopyFormIcon(item, dialog.get());
    // Read before ShowModal, because the dialog may be gone once it closes. The return tests the
    // pointer for the same reason, and a vanished dialog then counts as DoCheckFps false.
    const QString caption = dialog->windowTitle();
    dialog->ShowModal();
    return {caption, dialog && dialog->DoCheckFps};
}

TStempelZeiten::TCardZiel RecomputeCardZiel(TChipSatz& chip, TKarteiTable& chipDB, int start,
                                            int ziel, bool store, const TChipOptions& former) {
    // Copied before CheckDazeZielStempel can alter chip; otherwise the former finish would be
    // computed from the new finish punch.
    TChipSatz formerChip = chip;
    formerChip.ChipOptions = former;
    formerChip.SetStartZiel(start, ziel);
    // A finish corrected by hand must stay. TStempelZeiten keeps it if formerChip has no finish.
    const bool isCorrected = chip.ManuellZeit.isValid() && chip.ZielStempel.CodeTag < 0;
    if (isCorrected) formerChip.Ziel = Zeit::Keine;
    const bool isChanged = chip.CheckDazeZielStempel();
    if (isChanged && store) chip.WriteToDB(chipDB, false);
    chip.SetStartZiel(start, ziel);
    chip.GetIstStartZiel(start, ziel);
    return {ziel, isChanged, formerChip.Ziel};
}

void CheckStempelZeiten(TQVWKDaten& wk, const TChipOptions& former) {
    TKarteiTable chipDB = wk.CreateWKTable(Chip::Table);
    chipDB.Open();
    TChipSatz chip(wk);
    // All calls share the one chip object. An empty result means that no card could be read for
    // this competitor.
    const auto readCard = [&](int teilnSt, int start, int ziel,
                              bool store) -> std::optional<TStempelZeiten::TCardZiel> {
        chip.IdNr = teilnSt;
        if (!chip.ReadFromDB(chipDB)) return std::nullopt;
        return RecomputeCardZiel(chip, chipDB, start, ziel, store, former);
    };
    TStempelZeiten zeiten(wk, readCard, former);

    const TFormPtr box(CreateForm<TWartebox>(ActiveOrMainForm(), "Chip-Pruefung",
                                             "Ueberpruefe Stempelzeiten ..."));
    zeiten.OnStep = [&] {
        // A null box means that the wait window is gone, which ends the check through Abort.
        if (!box) Abort();
        box->StepStatus(false);
    };
    box->InitBar(1, zeiten.MaxProgressStepCount());
    box->Show();
    // Without wrong finish times the second pass is skipped. Otherwise the bar starts again, with
    // the step count asked anew.
    if (!zeiten.HasWrongZiele()) return;
    if (!box) Abort();
    box->InitBar(1, zeiten.MaxProgressStepCount());
    box->WriteLabel("Korrigiere Start-/Zielzeiten ...");
    zeiten.CorrectWrongZiele();
}

} // namespace

void RegisterChipCallbacks() {
    TQVWKDaten::OnEditChipOptions = EditChipOptions;
    TQVWKDaten::OnCheckStempelZeiten = CheckStempelZeiten;
}
