#include "results/window/NotstartChoice.h"

#include "data/competition/QVWKDaten.h"

static constexpr int Context = 5500;

TZNCheckbox* AddNotstartAmEndeChoiceSavedInWK(TControlPlace place, std::function<void()> onChange) {
    TZNCheckbox* const choice =
        AddCheckbox(place, "fld_NotstartAmEnde", "Notstart hinten klassieren");
    choice->OnClick = [choice, onChange = std::move(onChange)] {
        AktWK()->ReadWKCfg();
        AktWK()->NotstartAmEnde = choice->isChecked();
        AktWK()->WriteWKCfg(Context);
        if (onChange) onChange();
    };
    return choice;
}

void SetNotstartAmEndeChoiceFromWK(TZNCheckbox& choice) {
    choice.setChecked(AktWK()->NotstartAmEnde);
}
