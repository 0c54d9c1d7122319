#include "reports/model/FormerColumns.h"

#include <map>

// Returns each new column's former index, or -1. Columns with the same field keep their order.
static std::vector<int> FindFormerColumns(const TRptLabelListe& columns,
                                          const TRptLabelListe& formerColumns) {
    std::vector<int> places;
    std::vector<bool> isTaken(formerColumns.Count());
    for (const TRptLabel& column : columns) {
        int place = 0;
        while (place < formerColumns.Count() &&
               (isTaken[place] || formerColumns[place].FeldId != column.FeldId ||
                formerColumns[place].SerienIndex != column.SerienIndex)) {
            ++place;
        }
        if (place == formerColumns.Count()) place = -1;
        if (place >= 0) isTaken[place] = true;
        places.push_back(place);
    }
    return places;
}

TFormerColumns::TFormerColumns(TZNReportWriter& report)
    : report_(report), header_(report.HeaderLabelListe), listen_(report.RptLabelListe) {}

void TFormerColumns::Restore() const {
    report_.HeaderLabelListe = header_;
    report_.RptLabelListe = listen_;
}

void TFormerColumns::AdaptLinesToNewColumns() const {
    std::map<int, std::vector<int>> sources; // former column indexes by line type
    for (TReportZeile& zeile : report_.ZeilenListe) {
        if (zeile.zTyp != ztHeader && zeile.zTyp <= ztListe) continue;
        const auto [source, isNew] = sources.try_emplace(zeile.zTyp);
        if (isNew) {
            const int n = zeile.zTyp - ztListe;
            source->second = FindFormerColumns(report_.ColumnsOfLineType(zeile.zTyp),
                                               n > 0 ? listen_[n] : header_);
        }
        const QStringList fields = zeile.Zeilentext.split('\t');
        zeile.Zeilentext.clear();
        for (const int column : source->second) zeile.Zeilentext += fields.value(column) + '\t';
    }
    report_.CalcSizes();
}
