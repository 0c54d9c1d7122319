// Results by course, across the classes that run it on some leg.
//
// Totals can be compared only over the same courses in the same order. So a course has one group
// of teams for each such sequence that it is part of; single legs have one group for each leg.
#pragma once

#include "results/window/ErgListForm.h"

class TQVRptErgBahnenForm : public TErgListForm {
public:
    TQVRptErgBahnenForm(QWidget* owner, int reportCode)
        : TQVRptErgBahnenForm(owner, "QVRptErgBahnenForm", reportCode) {}

    QString WriteXMLGroup(int bahnNr) override;

protected:
    TQVRptErgBahnenForm(QWidget* owner, const char* name, int reportCode);

    void WriteRecord(int bahnNr, TGridRecord row) override;
};

// Only the first places.
class TQVRptErgBahnenSiegerForm : public TQVRptErgBahnenForm {
public:
    TQVRptErgBahnenSiegerForm(QWidget* owner, int reportCode);
};
