// Writes the present archive into a backup file.
#pragma once

#include "data/backup/OLWKSichern.h"
#include "framework/controls/ZNSimpleControls.h"

class TOLArchivSichernForm : public TOLWKSichernForm {
public:
    explicit TOLArchivSichernForm(QWidget* owner);

    TZNLabel* fld_ArchivBez;

protected:
    void InitData() override;
};

// Puts the group with the archive's name above a dialog's other controls; also for restoring.
TZNLabel* AddArchivBez(QVBoxLayout* items);
