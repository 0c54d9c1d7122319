// Results by course, for all classes in which a leg runs the course.
//
// Total times are ranked only among classes whose legs run the same courses in the same order.
// Lists of single legs have a ranking for each leg.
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
