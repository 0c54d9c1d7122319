// Reads records of a dataset one after the other, in its order and with its filter, while the
// dataset stays on its active record. Grids and reports read with it.
//
//     for (TRecordReader team(teiln); team.Next();) {
//         rows.append({team.GetBookmark(), team["StartNr"], team["StBez"]});
//     }
//
// It sees what is stored, not what is being edited. The dataset must stay open and outlive it.
#pragma once

#include "tables/dataset/Dataset.h"

class TRecordReader {
public:
    // Stands before the first record. Calculated and look-up fields are fields like any other.
    explicit TRecordReader(TDataSet& dataSet, const QStringList& fields = {});
    TRecordReader(TDataSet& dataSet, std::vector<TField*> fields);

    // False at the end; the reader then stands behind the last record, or before the first.
    bool Next();
    bool Prior();
    void ToBegin();
    void ToEnd();
    // To read on from there: it stands on that record. False when the record is gone.
    bool GotoBookmark(const TBookmark& bookmark);
    void Refresh(); // what other users have changed is read from now on

    // The same by its number, from 1, without reading those between. Not while a filter is on.
    bool GotoRecNo(int recNo);

    // Of the record it stands on.
    int RecNo() const; // 0 without one, or where the order has no numbers
    // By its name, which costs no search when each record is asked for the same ones in one order.
    QVariant operator[](std::string_view field) {
        if (next_ >= named_.size() || named_[next_].first != field) Find(field);
        return Value(*named_[next_++].second);
    }
    QVariant Value(int field); // by its place among the constructor's fields
    TBookmark GetBookmark() const;

private:
    enum TPlace { BeforeFirst, OnRecord, BehindLast };
    bool Step(int distance);
    void Find(std::string_view field);
    QVariant Value(const TField& field);
    void CheckOpen() const;

    TDataSet& dataSet_;
    std::vector<TField*> fields_;
    std::vector<std::pair<std::string, const TField*>> named_; // in the order of asking
    std::size_t next_ = 0;                                     // of these, asked for next
    int opening_;
    TDataSet::TRecord record_;
    TPlace place_ = BeforeFirst;
};
