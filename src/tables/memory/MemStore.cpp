/*
 * Keeps a table's rows in memory and offers them sorted, filtered and limited to a range. rows_
 * and keys_ run in parallel and are addressed by row number minus firstRow_, while order_ lists
 * the shown rows in key order, with begin_ and end_ as bounds of the range. A new index or filter
 * only marks the order as outdated, and the next access rebuilds it through EnsureOrder.
 * Appending, modifying and deleting move just the one row within the existing order. A record
 * buffer carries its row number and last position, from which PlaceOf finds it again.
 */
#include "tables/memory/MemStore.h"

#include "base/Errors.h"
#include "engine/support/text/LocaleText.h"

class TMemRecord : public TStoreRecord {
public:
    QVariant Value(int field) const override { return Values[field]; }
    void SetValue(int field, const QVariant& value) override { Values[field] = value; }
    void Assign(const TStoreRecord& other) override {
        *this = static_cast<const TMemRecord&>(other);
    }

    QVariantList Values;   // shared with the table until it is changed
    quint32 Row = 0;       // 0 for a new record
    std::size_t Place = 0; // last known position of the row, which may have moved
};

static TMemRecord& AsMemRecord(TStoreRecord& record) {
    return static_cast<TMemRecord&>(record);
}

static const TMemRecord& AsMemRecord(const TStoreRecord& record) {
    return static_cast<const TMemRecord&>(record);
}

TMemStore::TMemStore(int localeID) : localeID_(localeID) {
    if (!kartei::IsValidLocaleID(localeID)) {
        throw EDatabaseError("Diese Sortierordnung gibt es nicht: " + std::to_string(localeID));
    }
}

void TMemStore::ClearAndSetFieldDefs(const std::vector<TFieldDef>& fields) {
    Clear();
    fields_ = fields;
}

// Moves firstRow_ past the numbers in use, so that old record buffers and bookmarks can't match
// new rows: with firstRow_ 1 and five rows it becomes 6, and 1 to 5 are no longer alive.
// lastAutoInc_ isn't reset, so automatic numbers go on counting.
void TMemStore::Clear() {
    firstRow_ += static_cast<TRowNo>(rows_.size());
    rows_.clear();
    keys_.clear();
    order_.clear();
    isOrdered_ = false;
}

// Starts without index, range and filter but keeps the rows. At least one field is needed, since a
// row without values would look like a deleted one.
void TMemStore::Open() {
    if (fields_.empty()) throw EDatabaseError("Eine Tabelle braucht mindestens ein Feld");
    keyFields_.clear();
    from_.clear();
    to_.clear();
    condition_ = {};
    accept_ = {};
    isOrdered_ = false;
}

std::unique_ptr<TStoreRecord> TMemStore::CreateRecordBuffer() {
    auto record = std::make_unique<TMemRecord>();
    record->Values.resize(static_cast<qsizetype>(fields_.size()));
    return record;
}

// --- Order ---

bool TMemStore::IsAlive(TRowNo row) const {
    return row >= firstRow_ && row - firstRow_ < rows_.size() && !rows_[row - firstRow_].isEmpty();
}

TMemStore::TKey TMemStore::MakeKey(const QVariantList& row) const {
    TKey key;
    key.reserve(keyFields_.size());
    for (const TKeyField& field : keyFields_) {
        key.push_back(TKeyPart::Of(fields_[static_cast<std::size_t>(field.Field)].DataType,
                                   row[field.Field]));
    }
    return key;
}

// The first differing part decides, and Descending turns its result round. If all common parts are
// equal, so are the keys: the partial key (Berg) matches both (Berg, 1) and (Berg, 2).
int TMemStore::CompareKeys(const TKey& a, const TKey& b) const {
    const std::size_t count = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < count; ++i) {
        const int order = Compare(a[i], b[i], {localeID_, keyFields_[i].CaseInsensitive});
        if (order != 0) return keyFields_[i].Descending ? -order : order;
    }
    return 0;
}

// Equal records keep the order in which they were added.
bool TMemStore::IsBefore(TRowNo row, const TKey& otherKey, TRowNo otherRow) {
    const int order = CompareKeys(KeyOfRow(row), otherKey);
    return order < 0 || (order == 0 && row < otherRow);
}

void TMemStore::EnsureOrder() {
    if (isOrdered_) return;
    isOrdered_ = true; // set first, since OnFilterRecord may ask for the record count
    // Deleted rows keep an empty key, so that keys_ stays in step with rows_.
    keys_.assign(rows_.size(), {});
    order_.clear();
    for (std::size_t i = 0; i < rows_.size(); ++i) {
        const TRowNo row = firstRow_ + static_cast<TRowNo>(i);
        if (rows_[i].isEmpty()) continue;
        // Hidden rows get a key as well, since PlaceOf and Show need it to find where they would
        // be.
        keys_[i] = MakeKey(rows_[i]);
        if (IsShown(row)) order_.push_back(row);
    }
    // Without key fields order_ is already right, as the loop added the rows by ascending number.
    // The sort needn't be stable, because IsBefore separates equal keys by row number.
    if (!keyFields_.empty()) {
        std::sort(order_.begin(), order_.end(),
                  [this](TRowNo a, TRowNo b) { return IsBefore(a, KeyOfRow(b), b); });
    }
    UpdateRange();
}

// An empty key leaves its side open. Row number 0 puts the lower bound before all rows with an
// equal key, and the highest number puts the upper bound behind them. With the keys 1 to 9 in
// order_, a range from 5 to 3 gives begin_ 4 and end_ 3, which std::max turns into the empty range
// 4 to 4.
void TMemStore::UpdateRange() {
    begin_ = from_.empty() ? 0 : FindKey(from_, 0);
    end_ = to_.empty() ? order_.size() : FindKey(to_, std::numeric_limits<TRowNo>::max());
    end_ = std::max(begin_, end_);
}

// Returns the position in order_ where a row with this key is or would be.
std::size_t TMemStore::FindKey(const TKey& key, TRowNo row) {
    // The row number decides among equal keys. With the rows 1, 2, 5, 3 in order_ and their keys
    // A, B, B, C, the key B gives 1 for row 0, 2 for row 5 and 3 for the highest number.
    const auto found = std::lower_bound(order_.begin(), order_.end(), row,
                                        [&](TRowNo a, TRowNo b) { return IsBefore(a, key, b); });
    return static_cast<std::size_t>(found - order_.begin());
}

bool TMemStore::IsAt(std::size_t place, TRowNo row) const {
    return place < order_.size() && order_[place] == row;
}

// Returns the position of the record or, if it isn't shown any more, where it would be.
std::size_t TMemStore::PlaceOf(const TMemRecord& record) {
    EnsureOrder();
    if (IsAt(record.Place, record.Row)) return record.Place;
    // A deleted row may have lost its key in keys_, so the key is made from the values left in the
    // buffer. For a living row the stored key counts, so unposted changes don't move it.
    return FindKey(IsAlive(record.Row) ? KeyOfRow(record.Row) : MakeKey(record.Values), record.Row);
}

void TMemStore::ReadAt(std::size_t place, TMemRecord& record) {
    record.Place = place;
    record.Row = order_[place];
    record.Values = Row(record.Row);
}

// --- Moving ---

bool TMemStore::First(TStoreRecord& record) {
    EnsureOrder();
    if (begin_ == end_) return false;
    ReadAt(begin_, AsMemRecord(record));
    return true;
}

bool TMemStore::Last(TStoreRecord& record) {
    EnsureOrder();
    if (begin_ == end_) return false;
    ReadAt(end_ - 1, AsMemRecord(record));
    return true;
}

int TMemStore::MoveBy(TStoreRecord& record, int distance) {
    const std::size_t place = PlaceOf(AsMemRecord(record));
    const auto first = static_cast<qint64>(begin_);
    const auto last = static_cast<qint64>(end_) - 1;
    // If the record was deleted, the next one is at its position, so the way forward is one
    // shorter.
    const qint64 forward = IsAt(place, AsMemRecord(record).Row) ? 0 : 1;
    const auto currentPlace = static_cast<qint64>(place);
    // From place 3, a distance of 2 leads to place 5. If the record at 3 was deleted, its
    // successor is now at 3, so the second record ahead is at 4, and adding `forward` again still
    // gives 2 moved records.
    const qint64 newPlace = distance > 0 ? std::min(currentPlace + distance - forward, last)
                                         : std::max(currentPlace + distance, first);
    const qint64 moved = distance > 0 ? newPlace - currentPlace + forward : currentPlace - newPlace;
    // Covers an empty range as well, where `last` is one less than `first` and no place can pass.
    if (moved <= 0 || newPlace < first || newPlace > last) return 0;
    ReadAt(static_cast<std::size_t>(newPlace), AsMemRecord(record));
    return static_cast<int>(moved);
}

TRecordStore::TReread TMemStore::ReadSameOrNeighbour(TStoreRecord& record) {
    // Comes before the test for an empty range, since it may rebuild the order and with it begin_
    // and end_.
    const std::size_t place = PlaceOf(AsMemRecord(record));
    if (begin_ == end_) return rrNone;
    // If the last record was deleted, its place is end_, and the new last record is read.
    const std::size_t nearest = std::clamp(place, begin_, end_ - 1);
    const bool isSame = order_[nearest] == AsMemRecord(record).Row;
    ReadAt(nearest, AsMemRecord(record));
    return isSame ? rrSame : rrNeighbour;
}

// The row number stays the same when index, range or filter change, so a bookmark outlives them. A
// new record gives 0, which GotoBookmark refuses.
TBookmark TMemStore::GetBookmark(const TStoreRecord& record) {
    return QByteArray::number(AsMemRecord(record).Row);
}

bool TMemStore::GotoBookmark(TStoreRecord& record, const TBookmark& bookmark) {
    const TRowNo row = bookmark.toUInt();
    if (!IsAlive(row)) return false;
    EnsureOrder();
    const std::size_t place = FindKey(KeyOfRow(row), row);
    // A living row can still be hidden by the filter or lie outside the range.
    if (!IsAt(place, row) || place < begin_ || place >= end_) return false;
    ReadAt(place, AsMemRecord(record));
    return true;
}

int TMemStore::CompareBookmarks(const TBookmark& a, const TBookmark& b) {
    EnsureOrder();
    const auto place = [this](const TBookmark& bookmark) {
        const TRowNo row = bookmark.toUInt();
        // For a deleted row the place is the end of order_, so two such bookmarks compare as
        // equal.
        return IsAlive(row) ? FindKey(KeyOfRow(row), row) : order_.size();
    };
    const std::size_t placeA = place(a);
    const std::size_t placeB = place(b);
    return placeA < placeB ? -1 : placeA > placeB ? 1 : 0;
}

int TMemStore::RecordCount() {
    EnsureOrder();
    return static_cast<int>(end_ - begin_);
}

int TMemStore::RecNo(const TStoreRecord& record) {
    if (AsMemRecord(record).Row == 0) return 0;
    return static_cast<int>(PlaceOf(AsMemRecord(record)) - begin_) + 1;
}

// --- Finding ---

std::function<bool(const QVariantList&)> TMemStore::Matcher(const std::vector<int>& fields,
                                                            const QVariantList& values,
                                                            TLocateOptions options) const {
    struct TSearchedField {
        int Field;
        TFieldType Type;
        QVariant Value;
        TKeyPart Key;
        TTextOrder Order;
    };
    std::vector<TSearchedField> parts;
    for (std::size_t i = 0; i < fields.size(); ++i) {
        const TFieldType type = fields_[static_cast<std::size_t>(fields[i])].DataType;
        const QVariant& value = values[static_cast<qsizetype>(i)];
        // Only the last searched field can match partially. It passes the length of the searched
        // text, 3 for Ber, where the others pass 0. An empty text also gives 0 and is compared
        // like a full one.
        const bool isPartial = options.testFlag(loPartialKey) && i + 1 == fields.size();
        parts.push_back({fields[i],
                         type,
                         value,
                         TKeyPart::Of(type, value),
                         {localeID_, options.testFlag(loCaseInsensitive),
                          isPartial ? static_cast<int>(value.toString().size()) : 0}});
    }
    return [parts](const QVariantList& row) {
        return std::all_of(parts.begin(), parts.end(), [&](const TSearchedField& part) {
            const QVariant& value = row[part.Field];
            if (!IsTextField(part.Type)) return value == part.Value;
            return Compare(TKeyPart::Of(part.Type, value), part.Key, part.Order) == 0;
        });
    };
}

bool TMemStore::Locate(TStoreRecord& record, const std::vector<int>& fields,
                       const QVariantList& values, TLocateOptions options) {
    EnsureOrder();
    const auto matches = Matcher(fields, values, options);
    // Tests row after row in the current order and takes the first match within the range. If
    // there is none, the record keeps its old row.
    for (std::size_t place = begin_; place < end_; ++place) {
        if (!matches(Row(order_[place]))) continue;
        ReadAt(place, AsMemRecord(record));
        return true;
    }
    return false;
}

bool TMemStore::FindNearest(TStoreRecord& record, const QVariantList& values) {
    EnsureOrder();
    if (begin_ == end_) return false;
    // Row 0 leads to the first record that doesn't sort before the values. If that lies outside
    // the range, the nearest end of the range is read.
    const std::size_t place = FindKey(MakePartialKey(values), 0);
    ReadAt(std::clamp(place, begin_, end_ - 1), AsMemRecord(record));
    return true;
}

// There must not be more values than key fields, as each takes its type from the key field at the
// same position.
TMemStore::TKey TMemStore::MakePartialKey(const QVariantList& values) const {
    TKey key;
    for (qsizetype i = 0; i < values.size(); ++i) {
        const int field = keyFields_[static_cast<std::size_t>(i)].Field;
        key.push_back(TKeyPart::Of(fields_[static_cast<std::size_t>(field)].DataType, values[i]));
    }
    return key;
}

// --- Filter and order ---

std::vector<int> TMemStore::FieldNumbers(const QString& names) const {
    std::vector<int> numbers;
    for (const QString& name : names.split(';', Qt::SkipEmptyParts)) {
        const auto hasName = [&](const TFieldDef& field) {
            return field.Name.compare(name.trimmed(), Qt::CaseInsensitive) == 0;
        };
        const auto found = std::find_if(fields_.begin(), fields_.end(), hasName);
        if (found == fields_.end()) {
            throw EDatabaseError(
                QString("Das Feld '%1' wurde nicht gefunden").arg(name).toStdString());
        }
        numbers.push_back(static_cast<int>(found - fields_.begin()));
    }
    return numbers;
}

// If no index has the requested fields, returns them as ascending, case-sensitive key fields.
std::vector<TMemStore::TKeyField> TMemStore::KeyFieldsFor(const QString& nameOrFields,
                                                          bool isFields) const {
    const auto isRequested = [&](const TMemIndex& index) {
        return nameOrFields.compare(isFields ? index.Fields : index.Name, Qt::CaseInsensitive) == 0;
    };
    const auto found = std::find_if(indexes_.begin(), indexes_.end(), isRequested);
    // An empty index name isn't an error: it needs no index and then yields no key fields, which
    // leaves the rows in the order of appending.
    if (found == indexes_.end() && !isFields && !nameOrFields.isEmpty()) {
        throw EDatabaseError(
            QString("Index '%1' wurde nicht gefunden").arg(nameOrFields).toStdString());
    }
    const TMemIndex index = found == indexes_.end() ? TMemIndex{{}, nameOrFields} : *found;
    const std::vector<int> descending = FieldNumbers(index.DescFields);
    std::vector<TKeyField> result;
    for (const int field : FieldNumbers(index.Fields)) {
        const bool isDescending =
            std::find(descending.begin(), descending.end(), field) != descending.end();
        result.push_back({field, isDescending, index.CaseInsensitive});
    }
    return result;
}

void TMemStore::SetIndexAndResetRange(const QString& nameOrFields, bool isFields) {
    // Looked up before anything changes, so an unknown name leaves the old order in place. The
    // range must go, since its keys were made for the old key fields.
    keyFields_ = KeyFieldsFor(nameOrFields, isFields);
    from_.clear();
    to_.clear();
    isOrdered_ = false;
}

std::vector<int> TMemStore::IndexFields() {
    std::vector<int> fields;
    for (const TKeyField& field : keyFields_) fields.push_back(field.Field);
    return fields;
}

void TMemStore::SetRange(const QVariantList& from, const QVariantList& to) {
    from_ = MakePartialKey(from);
    to_ = MakePartialKey(to);
    // Only the bounds move, as a range doesn't change the order of the rows. If the order is
    // outdated, EnsureOrder sets them later.
    if (isOrdered_) UpdateRange();
}

void TMemStore::SetFilter(const TStoreFilter& filter) {
    condition_ = ParseMemFilter(filter.Text, filter.Options, fields_, localeID_);
    accept_ = filter.Accept;
    isOrdered_ = false;
}

// Tests all records again, since other data that OnFilterRecord uses may have changed.
void TMemStore::Refresh() {
    // The condition from the filter text is given only the row's own values, so it needs no new
    // test here.
    if (accept_) isOrdered_ = false;
}

bool TMemStore::IsShown(TRowNo row) {
    if (condition_ && !condition_(Row(row))) return false;
    if (!accept_) return true;
    TMemRecord record;
    record.Row = row;
    record.Values = Row(row);
    return accept_(record);
}

// --- Changing ---

void TMemStore::InitRecord(TStoreRecord& record) {
    AsMemRecord(record).Values = QVariantList(static_cast<qsizetype>(fields_.size()));
    AsMemRecord(record).Row = 0;
}

void TMemStore::ReadAndLockRecord(TStoreRecord& record) {
    if (!IsAlive(AsMemRecord(record).Row))
        throw EDatabaseError("Der Datensatz ist nicht mehr vorhanden");
    AsMemRecord(record).Values = Row(AsMemRecord(record).Row);
}

void TMemStore::CheckRequired(const QVariantList& row) const {
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        // Null is an invalid QVariant, so an empty text counts as a value.
        if (fields_[i].Required && !row[static_cast<qsizetype>(i)].isValid()) {
            throw EDatabaseError(
                QString("Das Feld '%1' braucht einen Wert").arg(fields_[i].Name).toStdString());
        }
    }
}

void TMemStore::AppendRecord(TStoreRecord& record) {
    // keys_ must have an entry for each existing row before the new one is added at the end of
    // both lists.
    EnsureOrder();
    QVariantList& values = AsMemRecord(record).Values;
    // Works on a copy, so a missing required value leaves the record and lastAutoInc_ unchanged.
    QVariantList complete = values;
    int lastAutoInc = lastAutoInc_;
    for (std::size_t i = 0; i < fields_.size(); ++i) {
        if (fields_[i].DataType != ftAutoInc) continue;
        QVariant& value = complete[static_cast<qsizetype>(i)];
        // A number given by the caller is kept and can raise the counter: if the last one was 4, a
        // record with 10 makes the next automatic number 11.
        if (!value.isValid()) value = lastAutoInc_ + 1;
        lastAutoInc = std::max(lastAutoInc, value.toInt());
    }
    CheckRequired(complete);

    const TRowNo row = firstRow_ + static_cast<TRowNo>(rows_.size());
    rows_.push_back(complete);
    keys_.push_back(MakeKey(complete));
    lastAutoInc_ = lastAutoInc;
    values = complete;
    AsMemRecord(record).Row = row;
    AsMemRecord(record).Place = Show(row);
}

void TMemStore::ModifyRecord(TStoreRecord& record) {
    const TRowNo row = AsMemRecord(record).Row;
    if (!IsAlive(row)) throw EDatabaseError("Der Datensatz ist nicht mehr vorhanden");
    CheckRequired(AsMemRecord(record).Values);
    // The row leaves order_ before its values change, since Hide searches by the old key, and a
    // changed key at the old position would break the binary search.
    Hide(row);
    Row(row) = AsMemRecord(record).Values;
    KeyOfRow(row) = MakeKey(Row(row));
    AsMemRecord(record).Place = Show(row);
}

void TMemStore::DeleteRecord(const TStoreRecord& record) {
    const TRowNo row = AsMemRecord(record).Row;
    if (!IsAlive(row)) throw EDatabaseError("Der Datensatz ist nicht mehr vorhanden");
    Hide(row);
    // Empties the slot instead of removing it, as later rows are found by their distance from
    // firstRow_.
    Row(row).clear();
}

void TMemStore::Hide(TRowNo row) {
    EnsureOrder();
    const std::size_t place = FindKey(KeyOfRow(row), row);
    if (!IsAt(place, row)) return;
    order_.erase(order_.begin() + static_cast<std::ptrdiff_t>(place));
    UpdateRange();
}

// Needs an up-to-date order without this row. A row that fails the filter isn't inserted, but the
// returned position lets the next move start from where it would be.
std::size_t TMemStore::Show(TRowNo row) {
    const std::size_t place = FindKey(KeyOfRow(row), row);
    if (!IsShown(row)) return place;
    order_.insert(order_.begin() + static_cast<std::ptrdiff_t>(place), row);
    UpdateRange();
    return place;
}
