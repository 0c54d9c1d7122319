#include "archive/window/Doubletten.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/grid/GridView.h"
#include "tables/dataset/RecordReader.h"

namespace {

// Compares each record with the previous one. Call MatchesPrevious() for all records in order.
class TDoublettenTest {
public:
    explicit TDoublettenTest(qsizetype fieldCount) : above_(fieldCount) {}

    bool MatchesPrevious(const std::function<QVariant(int field)>& valueOf) {
        bool isSame = true, isEmpty = true;
        for (int i = 0; i < above_.size(); ++i) {
            QVariant value = valueOf(i);
            if (value.toString().isEmpty()) value.clear();
            isEmpty = isEmpty && value.isNull();
            isSame = isSame && VarEqual(value, above_[i]);
            above_[i] = std::move(value);
        }
        return isSame && !isEmpty;
    }

private:
    QVariantList above_; // values of the previous record; empty before the first one
};

} // namespace

bool LocateNextDoublette(TDataSet& table, const QStringList& fields) {
    TRecordReader reader(table, fields);
    if (table.IsEmpty() || !reader.GotoBookmark(table.GetBookmark())) return false;
    TDoublettenTest test(fields.size());
    while (!test.MatchesPrevious([&](int field) { return reader.Value(field); })) {
        if (!reader.Next()) return false;
    }
    table.GotoBookmark(reader.GetBookmark());
    return true;
}

bool FocusNextDoublette(TZNGridView& view, const QStringList& fields) {
    std::vector<const TZNGridColumn*> columns;
    for (const QString& field : fields) columns.push_back(&view.Column(field));
    TDoublettenTest test(fields.size());
    for (int row = view.FocusedRow(); row < view.RowCount(); ++row) {
        const TGridRecord record = view.RecordAt(row); // a group row has no values
        if (test.MatchesPrevious([&](int field) { return view.Value(record, *columns[field]); })) {
            view.FocusRow(row);
            return true;
        }
    }
    return false;
}

QStringList SortingFields(const TZNGridView& view) {
    QStringList fields;
    for (const auto& columns : {view.GroupingColumns(), view.SortingColumns()}) {
        for (const TZNGridColumn* column : columns) fields += column->FieldName();
    }
    return fields;
}
