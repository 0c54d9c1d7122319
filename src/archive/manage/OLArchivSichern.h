// Writes the current archive into a backup file.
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

// Adds the group with the archive's name above all other controls of a dialog.
TZNLabel* AddArchivBez(QVBoxLayout* items);
