// "Zielprotokoll": who has a finish or a result code.
#pragma once

#include "finish/lists/QVRptZielReportsBase.h"

class TQVRptZielReportsProtokollForm : public TQVRptZielReportsBaseForm {
public:
    explicit TQVRptZielReportsProtokollForm(QWidget* owner);

protected:
    void WriteLaeufer(const TZielLaeufer& laeufer) override;
};
