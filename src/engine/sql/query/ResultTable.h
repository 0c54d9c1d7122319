// The table that holds the result of a SELECT while it is filled. Nobody else has it open.
//
// Rows are known by their record numbers. The cursor doesn't follow what is written: only after
// Finish is it fit to be read.
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/cursor/KeySorter.h"
#include "engine/expression/Evaluation.h"
#include "engine/sql/model/QueryManager.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <vector>

namespace kartei {

class TKarteiResultTable {
public:
    using TRow = std::vector<std::uint8_t>;

    // Creates it: a temporary one, or the one behind INTO in the place of an old one.
    TKarteiResultTable(TKarteiQueryManager& query, TKarteiTableDefinition definition);

    TKarteiCursor& Cursor;

    void Start();  // empties it, and forgets what its user has done with the cursor
    void Finish(); // before the first row of the primary index

    TRow NewRow() const { return TRow(Cursor.RecordSize()); }
    int RowCount() const { return Cursor.TotalRecordCount(); }
    // False when the column's type has no such value.
    bool PutValue(TRow& row, int fieldNum, const TKarteiExprToken& value);
    void EvaluateResultExpression(TKarteiExprToken& token, const TRow& row) const;

    // For many rows, into the empty table: all keys are added at once, which takes a fraction of
    // the time. Until then nothing here works that goes by an index.
    void SuspendIndexes();
    void BuildIndexes();

    // With the hash that they hold, or that of their values where somebody may ask for it.
    void Append(TRow& row, bool hasHash = false);
    void SetHash(TRow& row);
    // The first row with the same key in the active index; 0 when there is none.
    int Find(const TRow& row, TRow* found = nullptr);
    void Read(int number, TRow& row);
    void Write(int number, TRow& row);
    void Delete(int number);
    void ForEachRow(const std::function<void(int number, TRow& row)>& visit); // in no order

    // By the primary index.
    std::vector<int> RowsInOrder();
    bool ComesBeforeLast(const TRow& row); // by its columns: not when they are equal
    void CutTo(int rowCount);              // below 0: all stay

private:
    void CreateResultTable(TKarteiTableDefinition definition);

    const TKarteiEvaluateFieldEvent FOnField;
    const bool FNeedsHashes;
    std::deque<TKarteiKeySorter> FSuspended; // the keys of each index, until it is built
};

} // namespace kartei
