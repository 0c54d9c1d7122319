// Deletes competitions or archives, as many as people want: the dialog stays open.
//
// When the open one is gone, the settings name none any more. The main window sees it when the
// dialog has closed.
#pragma once

#include "data/dialogs/OLWKAuswLoeBase.h"

class TOLWKLoeschenForm : public TOLWKAuswLoeBaseForm {
protected:
    // The question stands under the dialog's title.
    TOLWKLoeschenForm(QWidget* owner, const char* name, const TDataKind& art,
                      const QString& question);

    void ValidateData() override;
    void SaveData() override;
    void CloseOK() override {}

private:
    void ShowRemainingFiles(const QStringList& names); // that stay in the folder

    const QString question_;
};
