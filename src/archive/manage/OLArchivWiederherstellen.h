// Restores the backup of an archive.
#pragma once

#include "data/backup/OLWKWiederherstellen.h"

class TOLArchivWiederherstellenForm : public TOLWKWiederherstellenForm {
public:
    explicit TOLArchivWiederherstellenForm(QWidget* owner);

    TZNLabel* fld_ArchivBez; // name of the current archive

protected:
    void InitData() override;
    void OpenRestoreDaten() override;
    void SetWKApp() override;
};
