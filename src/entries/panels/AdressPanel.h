// The address of a runner, in a competition or an archive. It bears his name.
#pragma once

#include "framework/work/DetailPanel.h"

class TAdressPanel : public TDetailPanel {
public:
    // The window's own dataset, to look up in; it is moved and refreshed.
    TAdressPanel(TBaseWorkForm& form, TKarteiTable& adressDB);

    void Save() override; // before the runner is stored; also when only his name has changed

    TZNGraphicButton* btn_CloseAdresse; // the window handles and enables it
    // Somebody else has the same address: emptying the panel then only takes it from this runner.
    std::function<bool()> IsShared;

private:
    void Fill() override;

    TKarteiTable& adressDB_;
    TPanelFelder felder_;
};
