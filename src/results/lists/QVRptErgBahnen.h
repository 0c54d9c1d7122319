// Results by course, across the classes that run it on some leg.
//
// Total times are comparable only over the same courses in the same order. So a course has a
// ranking for each such order, and in lists of single legs a ranking for each leg.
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
