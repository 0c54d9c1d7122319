// Shows and edits the class type of a class, in a competition or an archive.
#pragma once

#include "framework/work/DetailPanel.h"

class TTableCursor;

class TKatTypPanel : public TDetailPanel {
public:
    // The panel looks up class types in katTypDB, and refreshes it after changes.
    TKatTypPanel(TBaseWorkForm& form, TKarteiTable& katTypDB);

    void Check(); // marks invalid input and throws EAbort; stores nothing
    // Saves the class type. If that fails, shows a message and aborts. Also writes the number of a
    // new type into the class, unless another type was chosen for the class meanwhile.
    void Save();
    // Stores the type in katTypDB's transaction. storeAndCommit must write the class and commit. If
    // storeAndCommit throws, class and panel are as before.
    void SaveInOpenTransaction(TTableCursor& katTypDB, const std::function<void()>& storeAndCommit);

private:
    QVariant Write(TTableCursor& katTypDB); // returns the type's number
    void FillEdits() override;
    void btn_NeuerKatTypClick();

    TKarteiTable& katTypDB_;
    TPanelFelder felder_;
    TZNCustomEdit* fld_Nr;
    TZNCustomEdit* fld_Name;
    TZNButton* btn_NeuerKatTyp;
};
