// A line of a report that is filled as a label is: both have the same field numbers, so what
// writes clubs, classes and addresses on labels writes them here too.
//
//     TReportFelder zeile(ReportWriter, 1);
//     if (ClubLabelLoad(zeile, clubNr, ClubDB)) zeile.WriteList(clubNr);
#pragma once

#include "data/export/LabelFields.h"
#include "reports/model/ZNReportWriter.h"

class TReportFelder : public ILabelFields {
public:
    TReportFelder(TZNReportWriter& report, int layout)
        : report_(report), layout_(layout), zeile_(report.InitRptZeile(layout)) {}

    void WriteFeld(const QString& text, int feldId, int index = 0) override {
        report_.WriteRptColumn(layout_, zeile_, text, feldId, index);
    }
    void WriteList(int idNr) { report_.WriteList(layout_, zeile_, idNr); } // into the report

private:
    TZNReportWriter& report_;
    const int layout_;
    QString zeile_;
};
