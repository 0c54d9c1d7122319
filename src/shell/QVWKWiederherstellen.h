// The dialog that restores a relay competition from a backup.
#pragma once

#include "data/backup/OLWKWiederherstellen.h"

class TQVWKWiederherstellenForm : public TOLWKWiederherstellenForm {
public:
    explicit TQVWKWiederherstellenForm(QWidget* owner);

protected:
    void OpenRestoreDaten() override;
    void SetWKApp() override;
};
