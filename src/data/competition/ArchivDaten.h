// The archive of runners and clubs: a folder of tables that outlives the competitions. Entries take
// runners and clubs from it.
//
//     TArchivDaten archiv;
//     archiv.Create(AppCfg().LastArchivVerz);
#pragma once

#include "data/competition/WKDatenAllg.h"

class TArchivDaten : public TUrWKDaten {
public:
    TArchivDaten() = default;

    QDateTime NzDatum; // the archive's date

    void SetWKCfgFields(TDataSet& table, int windowCode, int index) override;
    void GetWKCfgFields(TDataSet& table) override;

    int GetAktNullzeit(int) override { return 0; } // an archive has no times
    QStringList GetKatTypList() override;

protected:
    QString GetWKApp() const override { return "AM"; }
    QString GetFolderNotFoundText() const override;
    QString GetDatenUnvollstText() const override;
    void SetDirectories() override;
    void InitWKDBList() override;

    void SetAktDBVersion() override;
    bool ConfirmDBUpdate() override;
    void UpdateDB() override;
};
