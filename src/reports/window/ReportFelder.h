// A report line with the interface of a label. So functions that write clubs, classes and addresses
// on labels can also write them into lines.
//
//     TReportFelder zeile(ReportWriter, 1);
//     if (ClubLabelLoad(zeile, clubNr, ClubDB)) zeile.WriteList(clubNr);
#pragma once

#include "data/export/LabelFields.h"
#include "reports/model/ZNReportWriter.h"

class TReportFelder : public ILabelFields {
public:
    static constexpr int Header = 0; // instead of a layout number: the line is a group header

    TReportFelder(TZNReportWriter& report, int layout)
        : report_(report), layout_(layout), zeile_(Columns().InitRptZeile()) {}

    void WriteFeld(const QString& text, int feldId, int occurrence = 0) override {
        if (watcher_) watcher_(report_, layout_, feldId);
        Columns().WriteRptColumn(zeile_, text, feldId, occurrence);
    }
    // Tests use this callback to find fields without a column in any layout.
    using TWatcher = std::function<void(const TZNReportWriter& report, int layout, int feldId)>;
    static void Watch(TWatcher watcher) { watcher_ = std::move(watcher); }

    void WriteList(int idNr) { // appends the line to the report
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
