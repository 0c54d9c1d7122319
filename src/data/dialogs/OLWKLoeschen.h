// Deletes competitions or archives. The dialog stays open, so that the user can delete several.
//
// If the open competition was deleted, the settings name none, and the main window reacts once the
// dialog is closed.
#pragma once

#include "data/dialogs/OLWKAuswLoeBase.h"

class TOLWKLoeschenForm : public TOLWKAuswLoeBaseForm {
protected:
    TOLWKLoeschenForm(QWidget* owner, const char* name, const TDataKind& art,
                      const QString& question);

    void ValidateData() override;
    void SaveData() override;
    void CloseOK() override {}

private:
    void ShowRemainingFiles(const QStringList& names); // files that stay in the folder

    const QString question_;
};
