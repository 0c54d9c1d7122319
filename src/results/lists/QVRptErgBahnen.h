// Results by course, across the classes that run it on some leg.
//
// Total times can be compared only if the legs have the same courses in the same order. So the
// teams of a course are grouped by the sequence of courses that their class runs. Lists of single
// legs have one group for each leg.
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

// Lists only the first places of each course.
class TQVRptErgBahnenSiegerForm : public TQVRptErgBahnenForm {
public:
    TQVRptErgBahnenSiegerForm(QWidget* owner, int reportCode);
};
