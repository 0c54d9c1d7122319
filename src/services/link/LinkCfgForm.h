// The base of the dialogs that link the competition to an event of a service. InitData() creates
// the link's table if necessary, and reads it.
#pragma once

#include "framework/dialogs/BaseDlg.h"
#include "services/link/ServiceLink.h"

class TLinkCfgForm : public TBaseDlgForm {
protected:
    TLinkCfgForm(QWidget* owner, const char* name, TServiceLink& link, int help);

    void InitData() override;

    TZNGroupbox* AddAlwaysOpenGroup(const char* name, const QString& caption);
    // Adds a button that clears earlier errors and runs `search` with the wait cursor.
    TZNButton* AddSearchButton(TControlPlace place, const char* name, const QString& hint,
                               std::function<void()> search);
    void SetNoEventFehler(QWidget* control); // asks the user to link the right event

private:
    TServiceLink& link_;
};
