// Reads the records of a dataset in its order and with its filter, while the active record stays.
//
//     for (TRecordReader team(teiln); team.Next();) {
//         rows.append({team.GetBookmark(), team["StartNr"], team["StBez"]});
//     }
//
// The reader returns stored values, not those being edited. The dataset must stay open and outlive
// the reader.
#pragma once

#include "tables/dataset/Dataset.h"

class TRecordReader {
public:
    // Starts before the first record. `fields` may include calculated and look-up fields.
    explicit TRecordReader(TDataSet& dataSet, const QStringList& fields = {});
    TRecordReader(TDataSet& dataSet, std::vector<TField*> fields);

    // Both return false at the end. The reader is then behind the last or before the first record.
    bool Next();
    bool Prior();
    void ToBegin();
    void ToEnd();
    // Makes this record the current one, from which Next() and Prior() continue. Returns false if
    // it is gone.
    bool GotoBookmark(const TBookmark& bookmark);
    void Refresh(); // makes the changes of other users visible

    // Goes to the record with this number, from 1. The dataset must not be filtered.
    bool GotoRecNo(int recNo);

    // These functions refer to the reader's current record.
    int RecNo() const; // 0 if there is no current record, or no active index in an engine table
    // Returns a field's value. Fast if the same fields are read in the same order from each record.
    QVariant operator[](std::string_view field) {
        if (next_ >= named_.size() || named_[next_].first != field) Find(field);
        return Value(*named_[next_++].second);
    }
    QVariant Value(int field); // `field` is an index into the constructor's fields
    TBookmark GetBookmark() const;

private:
    enum TPlace { BeforeFirst, OnRecord, BehindLast };
    bool Step(int distance);
    void Find(std::string_view field);
    QVariant Value(const TField& field);
    void CheckOpen() const;

    TDataSet& dataSet_;
    std::vector<TField*> fields_;
    std::vector<std::pair<std::string, const TField*>> named_; // in the order of their first use
    std::size_t next_ = 0; // index in named_ of the field that is expected next
    int opening_;
    TDataSet::TRecord record_;
    TPlace place_ = BeforeFirst;
};
