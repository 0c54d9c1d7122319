// How the store finds records, and sets order, range and filter.
#include "engine/filter/CursorConditions.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiStoreRecord.h"

#include <QScopeGuard>

using namespace kartei;

// --- Finding ---

// Returns false if no letter of a text has an 8-bit form: the text would become Null, and the
// search would find Null.
static bool IsEncodable(const QVariant& value) {
    // Refuses a text only if its conversion comes out empty; one convertible letter is enough to
    // pass.
    return value.typeId() != QMetaType::QString || !ToAnsi(value.toString()).empty();
}

// Compares record by record, since the engine can search only stored fields.
static bool LocateByReading(TRecordStore& store, TStoreRecord& record,
                            const std::vector<int>& fields, const QVariantList& values,
                            TLocateOptions options) {
    const auto letters =
        options.testFlag(loCaseInsensitive) ? Qt::CaseInsensitive : Qt::CaseSensitive;
    // Reads into a separate buffer, so that the caller's record stays unchanged unless a match is
    // found.
    const std::unique_ptr<TStoreRecord> read = store.CreateRecordBuffer();
    const auto matches = [&](qsizetype i) {
        const QVariant value = read->Value(fields[static_cast<std::size_t>(i)]);
        if (values[i].typeId() != QMetaType::QString) return value == values[i];
        // Only the last value may be the beginning of a text. With loPartialKey and the values
        // "Ost" and "Mei", the first field must equal "Ost", while the second may be "Meier".
        const bool isPartial = options.testFlag(loPartialKey) && i == values.size() - 1;
        return isPartial ? value.toString().startsWith(values[i].toString(), letters)
                         : value.toString().compare(values[i].toString(), letters) == 0;
    };
    for (bool isThere = store.First(*read); isThere; isThere = store.MoveBy(*read, 1) == 1) {
        qsizetype i = 0;
        while (i < values.size() && matches(i)) ++i;
        if (i < values.size()) continue;
        record.Assign(*read);
        return true;
    }
    return false;
}

bool TKarteiStore::Locate(TStoreRecord& record, const std::vector<int>& fields,
                          const QVariantList& values, TLocateOptions options) {
    CheckNotFiltering();
    if (!std::all_of(values.begin(), values.end(), IsEncodable)) return false;
    // One such field is enough to send the whole search to LocateByReading. An offset below
    // RecordHeaderSize lies in the record's header, not among its fields.
    const auto isNotStored = [this](int field) {
        return Column(field).Def.IsComputed || Column(field).Offset < RecordHeaderSize;
    };
    if (std::ranges::any_of(fields, isNotStored)) {
        return LocateByReading(*this, record, fields, values, options);
    }
    TImage search(static_cast<std::size_t>(cursor_->RecordSize()));
    // With loPartialKey, `values` must not be empty, since last() needs an element. If the last
    // value isn't a text, the option has no effect here.
    const bool isPartial =
        options.testFlag(loPartialKey) && values.last().typeId() == QMetaType::QString;
    std::vector<std::uint16_t> numbers;
    {
        // The flag belongs to the cursor and would outlast this search, so the guard resets it
        // even if SetValue throws.
        const auto done = qScopeGuard([this] { cursor_->SuppressFieldTrimming = false; });
        cursor_->SuppressFieldTrimming = isPartial;
        for (std::size_t i = 0; i < fields.size(); ++i) {
            const TKarteiColumn& column = Column(fields[i]);
            column.SetValue(*cursor_, search.data(), values[static_cast<qsizetype>(i)]);
            numbers.push_back(column.FieldNum);
        }
    }
    // Counts the 8-bit characters after the conversion: "Mei" gives 3. The count covers the whole
    // converted text, so the field must have been filled without trimming. 0 means that no partial
    // comparison is wanted.
    const int partialLength =
        isPartial ? static_cast<int>(ToAnsi(values.last().toString()).size()) : 0;
    return cursor_->Locate(numbers, search.data(), options.testFlag(loCaseInsensitive),
                           partialLength, nullptr) &&
           ReadCurrentRecord(record);
}

// Returns a record in which only the first index fields are set.
TKarteiStore::TImage TKarteiStore::BuildKeyRecord(const QVariantList& values) {
    TImage image(static_cast<std::size_t>(cursor_->RecordSize()));
    const std::vector<int> fields = IndexFields();
    for (qsizetype i = 0; i < values.size(); ++i) {
        // at() throws if there are more values than index fields. With a SQL result, IndexFields
        // is empty, so even one value throws.
        Column(fields.at(static_cast<std::size_t>(i))).SetValue(*cursor_, image.data(), values[i]);
    }
    return image;
}

bool TKarteiStore::Find(TStoreRecord& record, const QVariantList& values, bool isNearest) {
    CheckNotFiltering();
    const int count = static_cast<int>(values.size());
    // Compares only the first `count` index fields: with an index on KatNr and Name and the single
    // value 12, Name doesn't matter. Without an exact match, isNearest still reads the record
    // where the cursor has stopped; otherwise the caller's record stays unchanged.
    const bool found =
        cursor_->Find(false, BuildKeyRecord(values).data(), count, isNearest, 0, nullptr);
    return (found || isNearest) && ReadCurrentRecord(record);
}

bool TKarteiStore::FindNearest(TStoreRecord& record, const QVariantList& values) {
    return Find(record, values, true);
}

bool TKarteiStore::FindKey(TStoreRecord& record, const QVariantList& values) {
    return Find(record, values, false);
}

// --- Order and range ---

void TKarteiStore::SetIndexAndResetRange(const QString& nameOrFields, bool isFields) {
    const QString name = isFields ? dataSet_.IndexNameForFields(nameOrFields) : nameOrFields;
    cursor_->SetIndexName(ToAnsi(name));
    // The limits were built from the former index's fields. rangeStart_ and rangeEnd_ may keep
    // their values, since IsCurrentRange ignores them while no range is in effect.
    if (cursor_->RangeInEffect()) cursor_->ResetRange();
}

std::vector<int> TKarteiStore::IndexFields() {
    std::vector<int> fields;
    if (TableCursor()->ResultSet) return fields; // the SQL statement decides the order
    const TKarteiIndexDefinition& index = cursor_->GetIndexDefinition(cursor_->IndexPos());
    for (int i = 0; i < index.KeyFieldCount; ++i) {
        const int number = index.KeyFields[i];
        const auto hasNumber = [=](const TKarteiColumn& column) {
            return column.FieldNum == number;
        };
        const auto column = std::find_if(columns_.begin(), columns_.end(), hasNumber);
        // Stops instead of skipping, since BuildKeyRecord assigns values to these fields by
        // position. With the key fields 3, 7 and 5 and no column for 7, the result holds only the
        // position of 3's column in columns_.
        if (column == columns_.end()) break; // the record's ID or a hidden field
        fields.push_back(static_cast<int>(column - columns_.begin()));
    }
    return fields;
}

void TKarteiStore::CheckIndexField(int field) {
    const std::vector<int> fields = IndexFields();
    if (std::find(fields.begin(), fields.end(), field) != fields.end()) return;
    const QString& name = Column(field).Def.Name;
    throw EDatabaseError(QString("Field '%1' is not in the current index").arg(name).toStdString());
}

void TKarteiStore::SetRange(const QVariantList& from, const QVariantList& to) {
    // Two empty lists end the range. If only one is empty, that limit is passed as a null pointer
    // with a count of 0.
    if (from.isEmpty() && to.isEmpty()) {
        if (cursor_->RangeInEffect()) cursor_->ResetRange();
        return;
    }
    const TImage begin = BuildKeyRecord(from);
    const TImage end = BuildKeyRecord(to);
    cursor_->SetRange(false, from.isEmpty() ? nullptr : begin.data(), static_cast<int>(from.size()),
                      to.isEmpty() ? nullptr : end.data(), static_cast<int>(to.size()));
    rangeStart_ = from;
    rangeEnd_ = to;
}

bool TKarteiStore::IsCurrentRange(const QVariantList& from, const QVariantList& to) const {
    if (!cursor_->RangeInEffect()) return from.isEmpty() && to.isEmpty();
    return from == rangeStart_ && to == rangeEnd_;
}

// --- Filter ---

// Parses the new condition first, so that the former filter stays if there is an error.
void TKarteiStore::SetFilter(const TStoreFilter& filter) {
    int textFilter = 0;
    if (!filter.Text.isEmpty()) {
        TKarteiFilterOptions options;
        options.CaseInsensitive = filter.Options.testFlag(foCaseInsensitive);
        options.NoPartialMatch = filter.Options.testFlag(foNoPartialCompare);
        textFilter = AddFilter(*cursor_, ToAnsi(filter.Text), options);
    }
    try {
        ActivateFilter(filter, textFilter);
    } catch (...) {
        // ActivateFilter may already have dropped the former filters, so they are built again from
        // filter_. The exchange empties filter_ first: if this second attempt fails too, the inner
        // call finds nothing to restore and the recursion ends.
        if (!filter_.IsEmpty()) SetFilter(std::exchange(filter_, {}));
        throw;
    }
    filter_ = filter;
}

void TKarteiStore::ActivateFilter(const TStoreFilter& filter, int textFilter) {
    for (int* former : {&eventFilter_, &textFilter_}) {
        // Clears the handle before dropping the filter, so that no handle of a dropped filter
        // remains if an exception follows.
        if (const int handle = std::exchange(*former, 0)) cursor_->DropFilter(handle);
    }
    filterTime_ = 0;
    const auto activate = [this](int handle) {
        cursor_->ActivateFilter(handle);
        filterTime_ += cursor_->FilterExecutionTime();
    };
    // Stored before the activation, so that the next call can drop the filter even if activating
    // it throws. The same holds for eventFilter_ below.
    textFilter_ = textFilter;
    if (textFilter_) activate(textFilter_);
    if (!filter.Accept) return;
    if (!tested_) tested_ = CreateRecordBuffer();
    // Keeps its own copy of filter.Accept, since the engine calls this function long after the
    // reference `filter` may have ended.
    const auto accept = [this, accept = filter.Accept](TKarteiCursor& cursor,
                                                       const std::uint8_t* record, int slot) {
        // If filter.Accept reads a BLOB, the cursor may refresh and call this filter again. Such
        // inner calls accept the record.
        if (isFiltering_) return true;
        // The parked cursor can call the filter as well. The store then swaps its state for the
        // duration of the call, so that tested_ is evaluated against the calling cursor. The
        // result is kept in a variable, because the guard must undo exactly the swap that was
        // made, even if `accept` throws.
        const bool isParked = &cursor == parked_.Cursor;
        const auto done = qScopeGuard([&] {
            isFiltering_ = false;
            if (isParked) SwapWithParked();
        });
        if (isParked) SwapWithParked();
        isFiltering_ = true;
        TKarteiStoreRecord::Of(*tested_).Load(record, slot);
        return accept(*tested_);
    };
    eventFilter_ = cursor_->AddFilter(TKarteiFilterEvent(accept), true);
    activate(eventFilter_);
}
