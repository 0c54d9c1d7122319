// The class type of a class, in a competition or an archive.
#pragma once

#include "framework/work/DetailPanel.h"

class TKatTypPanel : public TDetailPanel {
public:
    // The window's own dataset, to look up in; it is refreshed.
    TKatTypPanel(TBaseWorkForm& form, TKarteiTable& katTypDB);

    void Check() override;
    void Save() override; // also gives the class the number of a new type

private:
    void Fill() override;
    void btn_NeuerKatTypClick();

    TKarteiTable& katTypDB_;
    TPanelFelder felder_;
    TZNCustomEdit* fld_Nr;
    TZNCustomEdit* fld_Name;
    TZNButton* btn_NeuerKatTyp;
};
