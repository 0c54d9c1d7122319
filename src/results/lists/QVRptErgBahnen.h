// Results by course, across the classes that run it on some leg.
//
// Total times are comparable only over the same courses in the same order. So the teams of a course
// are grouped by the courses of their class, and single legs by leg.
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
