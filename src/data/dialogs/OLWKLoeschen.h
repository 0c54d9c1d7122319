// Deletes competitions or archives. The dialog stays open, so that the user can delete several.
//
// If the user deletes the open competition, its folder is also removed from the settings. The main
// window reacts to this when the dialog is closed.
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
