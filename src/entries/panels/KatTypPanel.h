// The class type of a class, in a competition or an archive.
#pragma once

#include "framework/work/DetailPanel.h"

class TTableCursor;

class TKatTypPanel : public TDetailPanel {
public:
    // The window's own dataset, to look up in; it is refreshed.
    TKatTypPanel(TBaseWorkForm& form, TKarteiTable& katTypDB);

    void Check() override;
    // Also gives the class the number of a new type, unless it has got another one since: then the
    // new one isn't made. What fails is told and aborts.
    void Save();
    // The same in the class's own transaction, through a dataset of it: store writes the class and
    // commits. What fails is raised, and class and panel are as they were.
    void SaveInTransaction(TTableCursor& katTypDB, const std::function<void()>& store);

private:
    QVariant Write(TTableCursor& katTypDB); // returns the type's number
    void Fill() override;
    void btn_NeuerKatTypClick();

    TKarteiTable& katTypDB_;
    TPanelFelder felder_;
    TZNCustomEdit* fld_Nr;
    TZNCustomEdit* fld_Name;
    TZNButton* btn_NeuerKatTyp;
};
