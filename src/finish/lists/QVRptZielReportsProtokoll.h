// "Zielprotokoll": lists the runners who have a finish, or a result code other than OK.
#pragma once

#include "finish/lists/QVRptZielReportsBase.h"

class TQVRptZielReportsProtokollForm : public TQVRptZielReportsBaseForm {
public:
    explicit TQVRptZielReportsProtokollForm(QWidget* owner);

protected:
    void ProcessLaeufer(const TZielLaeufer& laeufer) override;
};
