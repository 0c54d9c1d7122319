// The list "Neustart - Startliste nach Startzeiten": all runners who restart between two times.
#pragma once

#include "startlists/lists/QVRptStlBase.h"

class TQVRptStlRestartStartzeitenForm : public TQVRptStlBaseForm {
public:
    explicit TQVRptStlRestartStartzeitenForm(QWidget* owner);

    TZNWKZeitEdit* fld_StartZVon;
    TZNWKZeitEdit* fld_StartZbis;

protected:
    void ReadSettings() override;
    void WriteSettings() override;
    void ApplyZeitFormat() override;
    void RefreshReport() override;
    void WriteAll() override;
};
