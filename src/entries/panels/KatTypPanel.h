// Shows and edits the class type of a class, in a competition or an archive.
#pragma once

#include "framework/work/DetailPanel.h"

class TTableCursor;

class TKatTypPanel : public TDetailPanel {
public:
    // katTypDB is the window's own dataset. The panel reads class types with it and refreshes it.
    TKatTypPanel(TBaseWorkForm& form, TKarteiTable& katTypDB);

    void Check() override;
    // Also assigns a new type's number to the class, unless the class has got another type since.
    // Shows a message and aborts if it fails.
    void Save();
    // Stores the type in katTypDB's transaction. `store` must write the class and commit. If it
    // throws, class and panel are as before.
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
