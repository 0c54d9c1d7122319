/*
 * Provides what the settings dialogs of the services share: loading the link's settings, and
 * building groups and search buttons. Overrides of InitData() call this one before they show the
 * link's data. A click on a search button clears old errors and checks the controls before the
 * search runs.
 */
#include "services/link/LinkCfgForm.h"

#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/look/ZNImageContainer.h"

static constexpr int SearchImage = 8; // of imlDlgButtons

TLinkCfgForm::TLinkCfgForm(QWidget* owner, const char* name, TServiceLink& link, int help)
    : TBaseDlgForm(owner, name), link_(link) {
    HelpContext = help;
    btn_OK->SetDefaultButton(false);
}

void TLinkCfgForm::InitData() {
    link_.SetOwner(this);
    // ReadCfg() needs the table, so a missing one is created first.
    if (!link_.HasCfgTable()) link_.CreateOrReplaceCfgDB();
    link_.ReadCfg();
}

TZNGroupbox* TLinkCfgForm::AddAlwaysOpenGroup(const char* name, const QString& caption) {
    TZNGroupbox* const group = AddGroup(Items, name, caption);
    group->SetUserCanFold(false);
    return group;
}

TZNButton* TLinkCfgForm::AddSearchButton(TControlPlace place, const char* name, const QString& hint,
                                         std::function<void()> search) {
    auto* const button = AddMenuItem<TZNButton>(place, name, "Suchen", hint,
                                                {ImageModul().imlDlgButtons, SearchImage}, {});
    // The button keeps `search`, so whatever that refers to must live as long as the button.
    button->OnClick = [this, button, search = std::move(search)] {
        ResetFehler();
        button->setFocus();
        CheckControls();
        // Lasts until the handler ends, even if search() throws.
        const TWaitCursor wait;
        search();
    };
    return button;
}

void TLinkCfgForm::SetNoEventFehler(QWidget* control) {
    SetFehler(
        control,
        QString("Bitte ordnen Sie den richtigen Wettkampf aus %1 zu!").arg(link_.Service.Name));
}
