// The address of a runner, in a competition or an archive. It bears his name.
#pragma once

#include "framework/work/DetailPanel.h"

class TTableCursor;

class TAdressPanel : public TDetailPanel {
public:
    // The window's own dataset, to look up in; it is moved and refreshed.
    TAdressPanel(TBaseWorkForm& form, TKarteiTable& adressDB);

    // In the runner's own transaction, through a dataset of it, also when only his name has
    // changed: store writes the runner and commits. What fails is raised, and the runner's link is
    // as it was.
    void SaveInTransaction(TTableCursor& adressDB, const std::function<void()>& store);

    // The runner who is being edited gets the source's active address instead of his own, or none
    // without a source; also while the panel is hidden. Nothing is stored before he is.
    void ReplaceAdresse(const TDataSet* source);
    // Somebody else is entered in his place: with what was typed for that one, and else with the
    // address that he has had himself, by field.
    void ReplaceForNewRunner(const std::map<QString, QString>& own = {});
    void DiscardReplacement() { replaced_.reset(); } // when the editing of a runner begins

    TZNGraphicButton* btn_CloseAdresse; // the window handles and enables it
    // Somebody else has the same address: emptying the panel then only takes it from this runner.
    std::function<bool()> IsShared;

private:
    void Fill() override;
    void ReplaceTexts(
        const std::function<QString(const QString& field, const TFeldText& shown)>& textOf);
    void Write(TTableCursor& adressDB);

    TKarteiTable& adressDB_;
    TPanelFelder felder_;
    struct TReplaced {
        QVariant ObsoleteIdNr; // of the address that goes; Null when none does
        TFeldTexte Texts;
    };
    std::optional<TReplaced> replaced_;
};
