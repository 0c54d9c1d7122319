#include "framework/grid/GridRecords.h"

#include "base/Errors.h"

namespace {

// The reader has the columns with a field, in their order.
std::vector<QVariant> ReadValues(TRecordReader& reader, const std::vector<TField*>& columns) {
    std::vector<QVariant> values;
    values.reserve(columns.size());
    int field = 0;
    for (const TField* column : columns) {
        values.push_back(column ? reader.Value(field++) : QVariant());
    }
    return values;
}

} // namespace

bool TGridRecords::Exists(int record) const {
    return record >= 0 && record < Count() && !At(record).Deleted;
}

void TGridRecords::Clear() {
    records_.clear();
    byBookmark_.clear();
    fields_.clear();
    reader_.reset();
    hasOwnValues_ = false;
    existing_ = selected_ = 0;
    new_ = -1;
}

// --- Reading ---

// When it raises, the former records are still there.
void TGridRecords::Read(const std::vector<TField*>& fields, bool onDemand) {
    std::vector<TField*> bound;
    for (TField* field : fields) {
        if (field) bound.push_back(field);
    }
    auto reader = std::make_unique<TRecordReader>(*source_.DataSet(), std::move(bound));
    std::vector<TRecord> read;
    read.reserve(records_.size());
    while (reader->Next()) {
        TRecord& record = read.emplace_back();
        record.Bookmark = reader->GetBookmark();
        record.Unread = onDemand;
        if (!onDemand) record.Values = ReadValues(*reader, fields);
    }

    fields_ = fields;
    reader_ = std::move(reader);
    const std::vector<TRecord> before = std::exchange(records_, std::move(read));
    byBookmark_.clear();
    byBookmark_.reserve(Count());
    for (int i = 0; i < Count(); ++i) byBookmark_.insert(Bookmark(i), i);
    existing_ = Count();
    new_ = -1;
    KeepOwn(before);
}

// What only the grid knows of its records stays with them.
void TGridRecords::KeepOwn(const std::vector<TRecord>& before) {
    const bool hadSelected = std::exchange(selected_, 0) > 0;
    if (!hadSelected && !hasOwnValues_) return;
    for (const TRecord& old : before) {
        const int record = Find(old.Bookmark);
        if (record < 0) continue;
        SetSelected(record, old.Selected);
        if (!hasOwnValues_) continue;
        for (std::size_t column = 0; column < fields_.size(); ++column) {
            if (fields_[column] || column >= old.Values.size()) continue;
            SetValue(record, static_cast<int>(column), old.Values[column]);
        }
    }
}

int TGridRecords::Find(const TBookmark& bookmark) const {
    return bookmark.isEmpty() ? -1 : byBookmark_.value(bookmark, -1);
}

// The record may be gone by now, and so may the dataset; the view will hear of both.
void TGridRecords::ReadLate(TRecord& record) const {
    record.Unread = false;
    const TDataSet* dataSet = source_.DataSet();
    if (!dataSet || !dataSet->Active() || !reader_->GotoBookmark(record.Bookmark)) return;
    record.Values = ReadValues(*reader_, fields_);
}

// --- Values ---

QVariant TGridRecords::Value(int record, int column) const {
    if (!Exists(record)) return {};
    TRecord& wanted = records_[static_cast<std::size_t>(record)];
    if (wanted.Unread) ReadLate(wanted);
    const auto place = static_cast<std::size_t>(column);
    return place < wanted.Values.size() ? wanted.Values[place] : QVariant();
}

void TGridRecords::SetValue(int record, int column, const QVariant& value) {
    const auto place = static_cast<std::size_t>(column);
    TRecord& changed = At(record);
    if (changed.Unread) ReadLate(changed);
    if (place >= changed.Values.size()) changed.Values.resize(place + 1);
    changed.Values[place] = value;
    if (place >= fields_.size() || !fields_[place]) hasOwnValues_ = true;
}

void TGridRecords::DeleteColumn(int column) {
    const auto place = static_cast<std::size_t>(column);
    for (TRecord& record : records_) {
        if (record.Unread) ReadLate(record); // the reader knows the columns as they were
        if (place < record.Values.size()) record.Values.erase(record.Values.begin() + column);
    }
    if (place < fields_.size()) fields_.erase(fields_.begin() + column);
}

std::vector<int> TGridRecords::TakeActive(int record) {
    std::vector<int> changed;
    for (int column = 0; column < static_cast<int>(fields_.size()); ++column) {
        const TField* field = fields_[static_cast<std::size_t>(column)];
        if (!field) continue;
        const QVariant value = field->Value();
        if (value == Value(record, column)) continue;
        SetValue(record, column, value);
        changed.push_back(column);
    }
    return changed;
}

// --- Single records ---

int TGridRecords::Add(const QVariantList& values) {
    records_.emplace_back().Values = {values.begin(), values.end()};
    ++existing_;
    return Count() - 1;
}

void TGridRecords::Delete(int record) {
    SetSelected(record, false);
    byBookmark_.remove(Bookmark(record));
    At(record) = {};
    At(record).Deleted = true;
    --existing_;
}

int TGridRecords::AddNew() {
    if (new_ < 0) new_ = Add({});
    return new_;
}

void TGridRecords::RemoveNew() {
    if (const int record = std::exchange(new_, -1); record >= 0) Delete(record);
}

void TGridRecords::SetSelected(int record, bool selected) {
    if (At(record).Selected == selected) return;
    At(record).Selected = selected;
    selected_ += selected ? 1 : -1;
}

void TGridRecords::ClearSelection() {
    for (TRecord& record : records_) record.Selected = false;
    selected_ = 0;
}
