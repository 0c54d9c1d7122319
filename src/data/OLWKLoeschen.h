// Deletes competitions or archives, as many as people want: the dialog stays open.
#pragma once

#include "data/OLWKAuswLoeBase.h"

class TOLWKLoeschenForm : public TOLWKAuswLoeBaseForm {
protected:
    // The question stands under the dialog's title.
    TOLWKLoeschenForm(QWidget* owner, const char* name, const TDatenVerzArt& art,
                      const QString& question);

    virtual void CloseAktWK() {} // the one that the program works with is about to go

    void ValidateData() override;
    void SaveData() override;
    void CloseOK() override {}

private:
    const QString question_;
};
