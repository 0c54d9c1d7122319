// Shows and edits the address of a runner, in a competition or an archive. The address is stored
// under the runner's name.
#pragma once

#include "framework/work/DetailPanel.h"

class TTableCursor;

class TAdressPanel : public TDetailPanel {
public:
    // adressDB is the window's own dataset. The panel reads addresses with it, which changes its
    // current record, and refreshes it.
    TAdressPanel(TBaseWorkForm& form, TKarteiTable& adressDB);

    // Stores the address in the same transaction as the runner. adressDB is a cursor of that
    // transaction, and `store` must write the runner and commit. Call it also if only the runner's
    // name has changed. If it throws, the runner has the same address as before.
    void SaveInTransaction(TTableCursor& adressDB, const std::function<void()>& store);

    // Replaces the address of the runner being edited by the current address of `source`, or by an
    // empty one if `source` is nullptr. Also works while the panel is hidden. The address is stored
    // together with the runner.
    void ReplaceAdresse(const TDataSet* source);
    // Call it if another runner is entered in the same place. Fields that the user has changed
    // stay. The others get the new runner's own address (ownTexts, by field).
    void ReplaceForNewRunner(const std::map<QString, QString>& ownTexts = {});
    void DiscardReplacement() { replaced_.reset(); } // call it when a runner's editing begins

    TZNGraphicButton* btn_CloseAdresse; // the window handles and enables it
    // Returns whether another runner has the same address. Clearing the panel then removes the
    // address only from this runner.
    std::function<bool()> IsShared;

private:
    void Fill() override;
    void ReplaceTexts(
        const std::function<QString(const QString& field, const TFeldText& shown)>& textOf);
    void Write(TTableCursor& adressDB);

    TKarteiTable& adressDB_;
    TPanelFelder felder_;
    struct TReplaced {
        QVariant ObsoleteIdNr; // address to be deleted; Null if there is none
        TFeldTexte Texts;
    };
    std::optional<TReplaced> replaced_;
};
