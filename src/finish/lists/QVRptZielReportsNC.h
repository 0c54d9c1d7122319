// "Teilnehmer ohne Wertung": who has another result code than OK.
#pragma once

#include "finish/lists/QVRptZielReportsBase.h"

class TQVRptZielReportsNCForm : public TQVRptZielReportsBaseForm {
public:
    explicit TQVRptZielReportsNCForm(QWidget* owner);

protected:
    void WriteLaeufer(const TZielLaeufer& laeufer) override;
    void AfterWrite() override;
};
