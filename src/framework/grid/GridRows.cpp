#include "framework/grid/GridRows.h"

#include "framework/basics/TextOrder.h"
#include "framework/grid/GridRecords.h"
#include "framework/grid/GridView.h"

namespace {

// A column by which the records are sorted, with the sort key of each record.
struct TSortColumn {
    bool Descending;
    std::vector<TKeyPart> Keys;
};

TKeyPart SortKeyOf(const TZNGridView& view, const TZNGridColumn& column, int record) {
    const auto number = static_cast<TGridRecord>(record);
    if (column.SortByDisplayText()) {
        return TKeyPart::Of(ftString, view.DisplayText(number, column));
    }
    const QVariant value = view.Value(number, column);
    const bool isText = value.typeId() == QMetaType::QString;
    return TKeyPart::Of(isText ? ftString : ftUnknown, value);
}

QString GroupValue(const TZNGridView& view, const TZNGridColumn& column, int record) {
    const auto number = static_cast<TGridRecord>(record);
    return column.SortByDisplayText() ? view.DisplayText(number, column)
                                      : ValueAsText(view.Value(number, column));
}

} // namespace

void TGridRows::Rebuild(int pinnedRecord, int newRecord) {
    const QScopedValueRollback placed(view_.records_->UseFrozenValues, true);
    Filter(pinnedRecord, newRecord);
    if (!view_.Options.GridMode) Sort();
    // The new record is always in the last row, where the user expects it.
    if (newRecord >= 0) order_.push_back(newRecord);
    orderIndexOf_.assign(static_cast<std::size_t>(view_.RecordCountWithDeleted()), -1);
    for (std::size_t i = 0; i < order_.size(); ++i) orderIndexOf_[order_[i]] = static_cast<int>(i);
    BuildGroups();
    BuildRows();
}

void TGridRows::Filter(int pinnedRecord, int newRecord) {
    order_.clear();
    for (const int record : view_.records_->Sequence()) {
        if (record == newRecord) continue;
        if (record == pinnedRecord || view_.PassesFilter(static_cast<TGridRecord>(record))) {
            order_.push_back(record);
        }
    }
}

void TGridRows::Sort() {
    std::vector<TSortColumn> columns;
    std::vector<TZNGridColumn*> sorted = view_.GroupingColumns();
    const auto others = view_.SortingColumns();
    if (sorted.empty() && others.empty()) return;
    // nullptr sorts by TGridRecords::InsertionOrder(), so that new records come last in their
    // group.
    sorted.push_back(nullptr);
    sorted.insert(sorted.end(), others.begin(), others.end());
    for (const TZNGridColumn* column : sorted) {
        TSortColumn& keys = columns.emplace_back();
        keys.Descending = column && column->SortOrder() == soDescending;
        keys.Keys.resize(static_cast<std::size_t>(view_.RecordCountWithDeleted()));
        for (const int record : order_) {
            keys.Keys[record] = column
                                    ? SortKeyOf(view_, *column, record)
                                    : TKeyPart{true, false, view_.records_->InsertionOrder(record)};
        }
    }

    const TTextOrder textOrder = UserTextOrder();
    std::stable_sort(order_.begin(), order_.end(), [&](int a, int b) {
        for (const TSortColumn& column : columns) {
            const int order = Compare(column.Keys[a], column.Keys[b], textOrder);
            if (order != 0) return column.Descending ? order > 0 : order < 0;
        }
        return false;
    });
}

QStringList TGridRows::DistinctTexts(const TZNGridColumn& column) const {
    std::vector<std::pair<TKeyPart, QString>> texts;
    QSet<QString> known;
    for (int record = 0; record < view_.RecordCountWithDeleted(); ++record) {
        const auto number = static_cast<TGridRecord>(record);
        if (!view_.Exists(number)) continue;
        const QString text = view_.DisplayText(number, column);
        if (known.contains(text)) continue;
        known.insert(text);
        texts.emplace_back(SortKeyOf(view_, column, record), text);
    }
    const TTextOrder textOrder = UserTextOrder();
    std::stable_sort(texts.begin(), texts.end(), [&](const auto& a, const auto& b) {
        return Compare(a.first, b.first, textOrder) < 0;
    });
    QStringList result;
    for (const auto& [key, text] : texts) result += text;
    return result;
}

// --- Groups ---

void TGridRows::BuildGroups() {
    groups_.clear();
    const std::vector<TZNGridColumn*> columns = view_.GroupingColumns();
    if (columns.empty() || view_.Options.GridMode) return;
    std::vector<std::size_t> open; // the groups of the previous record, by level
    for (std::size_t place = 0; place < order_.size(); ++place) {
        QString path;
        for (std::size_t level = 0; level < columns.size(); ++level) {
            path += GroupValue(view_, *columns[level], order_[place]) + QChar(0);
            if (level < open.size() && groups_[open[level]].Path == path) continue;
            open.resize(level);
            open.push_back(groups_.size());
            groups_.push_back({static_cast<int>(level), static_cast<int>(place), 0, path, -1});
        }
        for (const std::size_t group : open) groups_[group].End = static_cast<int>(place) + 1;
    }
}

void TGridRows::BuildRows() {
    rows_.clear();
    rowOf_.assign(orderIndexOf_.size(), -1);
    for (TGroup& group : groups_) group.Row = -1;
    std::size_t group = 0;
    int hiddenUntil = 0; // end of the last closed group
    for (int place = 0; place < static_cast<int>(order_.size()); ++place) {
        for (; group < groups_.size() && groups_[group].First == place; ++group) {
            if (place < hiddenUntil) continue;
            groups_[group].Row = Count();
            rows_.push_back({order_[place], static_cast<int>(group)});
            if (IsClosed(groups_[group])) hiddenUntil = groups_[group].End;
        }
        if (place < hiddenUntil) continue;
        rowOf_[order_[place]] = Count();
        rows_.push_back({order_[place], -1});
    }
}

int TGridRows::RecordAt(int row) const {
    return row >= 0 && row < Count() ? rows_[row].Record : -1;
}

int TGridRows::GroupRowLevel(int row) const {
    if (row < 0 || row >= Count() || rows_[row].Group < 0) return -1;
    return groups_[rows_[row].Group].Level;
}

int TGridRows::RowOf(int record) const {
    return record >= 0 && record < static_cast<int>(rowOf_.size()) ? rowOf_[record] : -1;
}

bool TGridRows::HasRecord(int record) const {
    return record >= 0 && record < static_cast<int>(orderIndexOf_.size()) &&
           orderIndexOf_[record] >= 0;
}

int TGridRows::GroupRowOf(int record, int level) const {
    if (!HasRecord(record)) return -1;
    const int place = orderIndexOf_[record];
    for (const TGroup& group : groups_) {
        if (group.Level == level && group.First <= place && place < group.End) return group.Row;
    }
    return -1;
}

bool TGridRows::IsExpanded(int row) const {
    return GroupRowLevel(row) >= 0 && !IsClosed(groups_[rows_[row].Group]);
}

void TGridRows::SetExpanded(int row, bool expanded) {
    if (GroupRowLevel(row) < 0) return;
    const QString& path = groups_[rows_[row].Group].Path;
    if (expanded) {
        closed_.remove(path);
    } else {
        closed_.insert(path);
    }
    BuildRows();
}

void TGridRows::ExpandGroupsOf(int record) {
    if (!HasRecord(record) || RowOf(record) >= 0) return;
    const int place = orderIndexOf_[record];
    for (const TGroup& group : groups_) {
        if (group.First <= place && place < group.End) closed_.remove(group.Path);
    }
    BuildRows();
}
