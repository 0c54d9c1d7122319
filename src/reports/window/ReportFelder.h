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
    static constexpr int Header = 0; // in place of a layout: the header of a group

    TReportFelder(TZNReportWriter& report, int layout)
        : report_(report), layout_(layout), zeile_(Columns().InitRptZeile()) {}

    void WriteFeld(const QString& text, int feldId, int index = 0) override {
        if (watcher_) watcher_(report_, layout_, feldId);
        Columns().WriteRptColumn(zeile_, text, feldId, index);
    }
    // For tests, which look for fields that no layout has a column for. An empty one ends it.
    using TWatcher = std::function<void(const TZNReportWriter& report, int layout, int feldId)>;
    static void Watch(TWatcher watcher) { watcher_ = std::move(watcher); }

    void WriteList(int idNr) { // into the report
        if (layout_ == Header) {
            report_.WriteHeader(zeile_, idNr);
        } else {
            report_.WriteList(layout_, zeile_, idNr);
        }
    }

private:
    const TRptLabelListe& Columns() const {
        return layout_ == Header ? report_.HeaderLabelListe : report_.RptLabelListe[layout_];
    }

    static inline TWatcher watcher_;
    TZNReportWriter& report_;
    const int layout_;
    QString zeile_;
};
