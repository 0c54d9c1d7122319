// The base of the dialogs in which the competition is linked to an event of a service. Before
// InitData of the derived dialog goes on, the link has its table and has read it anew.
#pragma once

#include "framework/dialogs/BaseDlg.h"
#include "services/link/ServiceLink.h"

class TLinkCfgForm : public TBaseDlgForm {
protected:
    TLinkCfgForm(QWidget* owner, const char* name, TServiceLink& link, int help);

    void InitData() override;

    TZNGroupbox* AddOpenGroup(const char* name, const QString& caption);
    // The search runs without marks of earlier errors, with the waiting cursor.
    TZNButton* AddSearchButton(TControlPlace to, const char* name, const QString& hint,
                               std::function<void()> search);
    void SetNoEventFehler(QWidget* control); // asks for the right event

private:
    TServiceLink& link_;
};
