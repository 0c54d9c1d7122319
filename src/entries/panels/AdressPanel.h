// Shows and edits the address of a runner, in a competition or an archive.
#pragma once

#include "framework/work/DetailPanel.h"

class TTableCursor;

class TAdressPanel : public TDetailPanel {
public:
    // The panel changes adressDB's current record, and refreshes the table.
    TAdressPanel(TBaseWorkForm& form, TKarteiTable& adressDB);

    // Stores the address, then calls storeAndCommit, which must write the runner and commit
    // adressDB's transaction. If this fails, the runner keeps his former address. The address
    // contains the runner's name, so call this function even if only the name has changed.
    void SaveInOpenTransaction(TTableCursor& adressDB, const std::function<void()>& storeAndCommit);

    // Replaces the edited runner's address by the current address of `source`, or by an empty one
    // if `source` is nullptr. Also works while the panel is hidden.
    void ReplaceAdresse(const TDataSet* source);
    // Call this if the user has typed another runner's name. Shows `newRunnersAddress` (texts by
    // field name), except in fields that the user has changed.
    void ReplaceForNewRunner(const std::map<QString, QString>& newRunnersAddress = {});
    void DiscardReplacement() { replaced_.reset(); } // call it when a runner's editing begins

    TZNGraphicButton* btn_CloseAdresse; // the window handles and enables it
    // Returns whether the address also belongs to another runner. If so, clearing this panel
    // doesn't delete the address.
    std::function<bool()> IsShared;

private:
    void FillEdits() override;
    void ReplaceTextsAndUnlink(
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
