// Restores the backup of a relay competition.
#pragma once

#include "data/backup/OLWKWiederherstellen.h"

class TQVWKWiederherstellenForm : public TOLWKWiederherstellenForm {
public:
    explicit TQVWKWiederherstellenForm(QWidget* owner);

protected:
    void OpenRestoreDaten() override;
    void SetWKApp() override;
};
