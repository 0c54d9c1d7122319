// "Teilnehmer ohne Wertung": lists the runners whose result code isn't OK.
#pragma once

#include "finish/lists/QVRptZielReportsBase.h"

class TQVRptZielReportsNCForm : public TQVRptZielReportsBaseForm {
public:
    explicit TQVRptZielReportsNCForm(QWidget* owner);

protected:
    void ProcessLaeufer(const TZielLaeufer& laeufer) override;
    void AfterWrite() override;
};
