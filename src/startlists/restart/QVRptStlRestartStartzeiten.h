// The list "Neustart - Startliste nach Startzeiten": the runners of all restarts between two times,
// sorted by start.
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
