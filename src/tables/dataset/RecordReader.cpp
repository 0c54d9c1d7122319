/*
 * Moves through the dataset's store with a record buffer of its own, which is why the active
 * record stays. `place_` tells whether the buffer holds a current record or the reader stands
 * outside the records. Next(), Prior() and GotoRecNo() all move through Step().
 */
#include "tables/dataset/RecordReader.h"

TRecordReader::TRecordReader(TDataSet& dataSet, const QStringList& fields)
    : dataSet_(dataSet), opening_(dataSet.openings_) {
    CheckOpen();
    for (const QString& name : fields) fields_.push_back(&dataSet.FieldByName(name));
    record_ = dataSet.CreateRecordBuffer();
}

TRecordReader::TRecordReader(TDataSet& dataSet, std::vector<TField*> fields)
    : dataSet_(dataSet), fields_(std::move(fields)), opening_(dataSet.openings_) {
    CheckOpen();
    record_ = dataSet.CreateRecordBuffer();
}

void TRecordReader::CheckOpen() const {
    dataSet_.CheckActive();
    // A dataset that was closed and reopened is active again, but the reader's buffer was created
    // for the former opening.
    if (opening_ != dataSet_.openings_) dataSet_.Raise("Die Tabelle wurde inzwischen geschlossen");
}

bool TRecordReader::Next() {
    return Step(1);
}

bool TRecordReader::Prior() {
    return Step(-1);
}

bool TRecordReader::Step(int distance) {
    CheckOpen();
    TRecordStore& store = dataSet_.Store();
    bool found = false;
    if (place_ == OnRecord) {
        // A shorter move than requested also counts as found, so GotoRecNo() compares the number
        // afterwards.
        found = store.MoveBy(*record_.Stored, distance) != 0;
    } else if (place_ == BeforeFirst && distance > 0) {
        found = store.First(*record_.Stored);
    } else if (place_ == BehindLast && distance < 0) {
        found = store.Last(*record_.Stored);
    }
    // The calculated values belong to the former record, and the next record's first field is
    // expected at the front of `named_` again.
    record_.IsCalculated = false;
    next_ = 0;
    place_ = found ? OnRecord : distance > 0 ? BehindLast : BeforeFirst;
    return found;
}

void TRecordReader::ToBegin() {
    // Reads nothing yet; the next Step() fetches the record.
    place_ = BeforeFirst;
}

void TRecordReader::ToEnd() {
    place_ = BehindLast;
}

bool TRecordReader::GotoBookmark(const TBookmark& bookmark) {
    CheckOpen();
    if (bookmark.isEmpty() || !dataSet_.Store().GotoBookmark(*record_.Stored, bookmark)) {
        return false;
    }
    record_.IsCalculated = false;
    place_ = OnRecord;
    return true;
}

void TRecordReader::Refresh() {
    CheckOpen();
    dataSet_.Store().Refresh();
}

// Moves from the current record or from the nearer end, whichever is closer.
bool TRecordReader::GotoRecNo(int recNo) {
    const int currentRecNo = RecNo();
    const int count = dataSet_.RecordCount();
    // With 100 records, going from 50 to 95 takes 45 steps, but only 5 from the end, so it starts
    // there. The 1 allows for the extra step onto the end record. Without a current record, an end
    // is the only possible start.
    if (currentRecNo == 0 || std::min(recNo, count - recNo) < std::abs(recNo - currentRecNo) - 1) {
        const bool fromBegin = recNo <= count / 2;
        place_ = fromBegin ? BeforeFirst : BehindLast;
        if (!Step(fromBegin ? 1 : -1)) return false;
    }
    if (const int distance = recNo - RecNo(); distance != 0) Step(distance);
    return RecNo() == recNo;
}

int TRecordReader::RecNo() const {
    CheckOpen();
    return place_ == OnRecord ? dataSet_.Store().RecNo(*record_.Stored) : 0;
}

void TRecordReader::Find(std::string_view field) {
    const auto found = std::ranges::find(named_, field, &decltype(named_)::value_type::first);
    // For a new name this is the size of `named_`, exactly where the entry is appended below. So
    // operator[] can use `next_` in both cases.
    next_ = std::size_t(found - named_.begin());
    if (found != named_.end()) return;
    named_.emplace_back(field, &dataSet_.FieldByName(QString::fromLatin1(field)));
}

QVariant TRecordReader::Value(int field) {
    return Value(*fields_.at(static_cast<std::size_t>(field)));
}

QVariant TRecordReader::Value(const TField& field) {
    CheckOpen();
    return place_ == OnRecord ? dataSet_.FieldValue(field, record_) : QVariant();
}

TBookmark TRecordReader::GetBookmark() const {
    CheckOpen();
    return place_ == OnRecord ? dataSet_.Store().GetBookmark(*record_.Stored) : TBookmark();
}
