#include "framework/grid/GridRecords.h"

#include "base/Errors.h"

namespace {

// Returns the record's value for each column. Columns without a field get Null, and `reader`
// doesn't contain them.
std::vector<QVariant> ReadValues(TRecordReader& reader, const std::vector<TField*>& columns) {
    std::vector<QVariant> values;
    values.reserve(columns.size());
    int field = 0;
    for (const TField* column : columns) {
        values.push_back(column ? reader.Value(field++) : QVariant());
    }
    return values;
}

std::vector<int> NumbersBelow(int count) {
    std::vector<int> numbers(static_cast<std::size_t>(count));
    std::iota(numbers.begin(), numbers.end(), 0);
    return numbers;
}

} // namespace

bool TGridRecords::Exists(int record) const {
    return record >= 0 && record < Count() && !At(record).Deleted;
}

void TGridRecords::Clear() {
    records_.clear();
    byBookmark_.clear();
    sequence_.clear();
    fields_.clear();
    reader_.reset();
    hasOwnValues_ = false;
    existingCount_ = selectedCount_ = counted_ = 0;
    newRecord_ = -1;
}

// --- Reading ---

// If reading throws, the former records are kept.
void TGridRecords::Read(const std::vector<TField*>& fields, bool onDemand, bool keepsPlaces) {
    std::vector<TField*> bound;
    for (TField* field : fields) {
        if (field) bound.push_back(field);
    }
    auto reader = std::make_unique<TRecordReader>(*source_.DataSet(), std::move(bound));
    std::vector<TRecord> readRecords;
    const bool isCounted =
        onDemand && !source_.DataSet()->Filtered() && reader->Next() && reader->RecNo() == 1;
    if (isCounted) {
        readRecords.resize(static_cast<std::size_t>(source_.DataSet()->RecordCount()));
        for (TRecord& record : readRecords) record.Unread = true;
    }
    readRecords.reserve(records_.size());
    for (reader->ToBegin(); !isCounted && reader->Next();) {
        TRecord& record = readRecords.emplace_back();
        record.Bookmark = reader->GetBookmark();
        record.Unread = onDemand;
        if (!onDemand) record.Values = ReadValues(*reader, fields);
    }

    freezesPositions_ = keepsPlaces;
    const bool isSame = fields == fields_;
    fields_ = fields;
    reader_ = std::move(reader);
    const std::vector<TRecord> before = std::exchange(records_, std::move(readRecords));
    const std::vector<int> sequence = std::exchange(sequence_, NumbersBelow(Count()));
    byBookmark_.clear();
    counted_ = isCounted ? Count() : 0;
    byBookmark_.reserve(Count() - counted_);
    for (int i = counted_; i < Count(); ++i) byBookmark_.insert(Bookmark(i), i);
    existingCount_ = Count();
    newRecord_ = -1;
    CopySelectionAndOwnValues(before);
    if (!keepsPlaces || !isSame) return;
    isCounted ? RestorePositionsOfEditedRecords(before, sequence)
              : RestorePositions(before, sequence);
}

void TGridRecords::CopySelectionAndOwnValues(const std::vector<TRecord>& before) {
    const bool hadSelected = std::exchange(selectedCount_, 0) > 0;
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
    if (bookmark.isEmpty()) return -1;
    if (const int record = byBookmark_.value(bookmark, -1); record >= 0) return record;
    // An unread record is found by its position, which is only valid if no record was added or
    // deleted.
    if (counted_ == 0 || !CanRead() || !reader_->GotoBookmark(bookmark) ||
        source_.DataSet()->RecordCount() != counted_) {
        return -1;
    }
    const int record = reader_->RecNo() - 1;
    if (!Exists(record) || !At(record).Bookmark.isEmpty()) return -1;
    SetBookmark(record, bookmark);
    return record;
}

const TBookmark& TGridRecords::Bookmark(int record) const {
    if (record < counted_ && Exists(record) && At(record).Bookmark.isEmpty() && CanRead() &&
        reader_->GotoRecNo(record + 1)) {
        SetBookmark(record, reader_->GetBookmark());
    }
    return At(record).Bookmark;
}

void TGridRecords::SetBookmark(int record, const TBookmark& bookmark) const {
    records_[static_cast<std::size_t>(record)].Bookmark = bookmark;
    byBookmark_.insert(bookmark, record);
}

bool TGridRecords::CanRead() const {
    return source_.DataSet() && source_.DataSet()->Active();
}

// Does nothing if the record or the dataset is gone. The view will be notified of that.
void TGridRecords::EnsureRead(int record) const {
    TRecord& wanted = records_[static_cast<std::size_t>(record)];
    if (!std::exchange(wanted.Unread, false)) return;
    if (!CanRead() || !reader_->GotoBookmark(Bookmark(record))) return;
    wanted.Values = ReadValues(*reader_, fields_);
}

// --- Values ---

QVariant TGridRecords::Value(int record, int column) const {
    if (!Exists(record)) return {};
    EnsureRead(record);
    const TRecord& wanted = At(record);
    const auto& values =
        UseFrozenValues && !wanted.FrozenValues.empty() ? wanted.FrozenValues : wanted.Values;
    const auto place = static_cast<std::size_t>(column);
    return place < values.size() ? values[place] : QVariant();
}

TGridRecords::TStored TGridRecords::CompareStored(int record,
                                                  const std::vector<int>& columns) const {
    const TBookmark bookmark = Bookmark(record);
    if (!CanRead()) return TStored::Gone;
    if (!columns.empty()) reader_->Refresh();
    if (!reader_->GotoBookmark(bookmark)) return TStored::Gone;
    const std::vector<QVariant> stored = ReadValues(*reader_, fields_);
    const bool isAsShown = std::ranges::all_of(columns, [&](int column) {
        const auto place = static_cast<std::size_t>(column);
        return place >= fields_.size() || !fields_[place] || stored[place] == Value(record, column);
    });
    return isAsShown ? TStored::AsShown : TStored::Changed;
}

void TGridRecords::SetValue(int record, int column, const QVariant& value) {
    const auto place = static_cast<std::size_t>(column);
    TRecord& changed = At(record);
    EnsureRead(record);
    if (place >= changed.Values.size()) changed.Values.resize(place + 1);
    changed.Values[place] = value;
    if (place >= fields_.size() || !fields_[place]) hasOwnValues_ = true;
}

void TGridRecords::RemoveColumn(int column) {
    UnfreezePositions();
    const auto place = static_cast<std::size_t>(column);
    for (int i = 0; i < Count(); ++i) {
        EnsureRead(i); // before fields_ changes, which must match the reader's columns
        TRecord& record = At(i);
        if (place < record.Values.size()) record.Values.erase(record.Values.begin() + column);
    }
    if (place < fields_.size()) fields_.erase(fields_.begin() + column);
}

std::vector<int> TGridRecords::CopyChangesFromDataSet(int record) {
    std::vector<int> changed;
    for (int column = 0; column < static_cast<int>(fields_.size()); ++column) {
        const TField* field = fields_[static_cast<std::size_t>(column)];
        if (!field) continue;
        const QVariant value = field->Value();
        if (value == Value(record, column)) continue;
        if (freezesPositions_ && record != newRecord_) FreezePosition(record);
        SetValue(record, column, value);
        changed.push_back(column);
    }
    return changed;
}

// --- Places ---

void TGridRecords::FreezePosition(int record) {
    EnsureRead(record);
    if (At(record).FrozenValues.empty()) At(record).FrozenValues = At(record).Values;
}

void TGridRecords::UnfreezePositionIfUnchanged(int record) {
    if (At(record).FrozenValues == At(record).Values) At(record).FrozenValues.clear();
}

void TGridRecords::UnfreezePositions() {
    sequence_ = NumbersBelow(Count());
    for (TRecord& record : records_) {
        record.FrozenValues.clear();
        record.Arrival = 0;
    }
}

void TGridRecords::RestorePositions(const std::vector<TRecord>& before,
                                    const std::vector<int>& sequence) {
    std::vector<int> kept;
    std::vector<bool> isKept(records_.size());
    for (const int old : sequence) {
        const TRecord& former = before[static_cast<std::size_t>(old)];
        const int record = Find(former.Bookmark);
        if (record < 0) continue;
        kept.push_back(record);
        isKept[static_cast<std::size_t>(record)] = true;
        TRecord& current = At(record);
        current.Arrival = former.Arrival;
        const auto& placed = former.FrozenValues.empty() ? former.Values : former.FrozenValues;
        if (placed != current.Values) current.FrozenValues = placed;
    }
    if (kept.empty()) return;
    for (const int record : sequence_) {
        if (isKept[static_cast<std::size_t>(record)]) continue;
        At(record).Arrival = At(kept.back()).Arrival + 1;
        kept.push_back(record);
    }
    sequence_ = std::move(kept);
}

// Used if records are read on demand. Puts records that the user has edited back into their rows.
// The dataset may have moved them, because its index contains the edited values.
void TGridRecords::RestorePositionsOfEditedRecords(const std::vector<TRecord>& before,
                                                   const std::vector<int>& sequence) {
    std::map<std::ptrdiff_t, int> typed; // by row
    for (std::ptrdiff_t row = 0; row < std::ssize(sequence); ++row) {
        const TRecord& former = before[static_cast<std::size_t>(sequence[row])];
        const int record = former.FrozenValues.empty() ? -1 : Find(former.Bookmark);
        if (record < 0) continue;
        At(record).FrozenValues = former.FrozenValues;
        typed[row] = record;
        std::erase(sequence_, record);
    }
    for (const auto& [row, record] : typed) {
        sequence_.insert(sequence_.begin() + std::min(row, std::ssize(sequence_)), record);
    }
}

// --- Single records ---

int TGridRecords::Add(const QVariantList& values) {
    sequence_.push_back(Count());
    records_.emplace_back().Values = {values.begin(), values.end()};
    ++existingCount_;
    return Count() - 1;
}

void TGridRecords::Delete(int record) {
    SetSelected(record, false);
    byBookmark_.remove(Bookmark(record));
    At(record) = {};
    At(record).Deleted = true;
    --existingCount_;
}

int TGridRecords::EnsureNewRecord() {
    if (newRecord_ < 0) newRecord_ = Add({});
    return newRecord_;
}

void TGridRecords::RemoveNewRecord() {
    if (const int record = std::exchange(newRecord_, -1); record >= 0) Delete(record);
}

void TGridRecords::SetSelected(int record, bool selected) {
    if (At(record).Selected == selected) return;
    At(record).Selected = selected;
    selectedCount_ += selected ? 1 : -1;
}

void TGridRecords::ClearSelection() {
    for (TRecord& record : records_) record.Selected = false;
    selectedCount_ = 0;
}
