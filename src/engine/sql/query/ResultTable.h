// The table that holds the result of a SELECT while it is filled. Nobody else has it open.
//
// Rows are identified by their record numbers. The cursor isn't updated while rows are written, so
// it can't be read before FinishAndRewind().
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

    // Creates the table that INTO names, replacing an old one. Without INTO, it is temporary.
    TKarteiResultTable(TKarteiQueryManager& query, TKarteiTableDefinition definition);

    TKarteiCursor& Cursor;

    void Start();           // empties the table and resets the cursor
    void FinishAndRewind(); // moves the cursor before the first row, by the primary index

    TRow NewRow() const { return TRow(Cursor.RecordSize()); }
    int RowCount() const { return Cursor.TotalRecordCount(); }
    // Returns false if the column's type can't represent the value.
    bool PutValue(TRow& row, int fieldNum, const TKarteiExprToken& value);
    void EvaluateResultExpression(TKarteiExprToken& token, const TRow& row) const;

    // Adding many rows to the empty table is much faster between these two calls. Functions that
    // need an index can't be used there.
    void SuspendIndexes();
    void BuildIndexes();

    // Appends the row. Computes its hash first if the result needs hashes, unless hasHash is true.
    void Append(TRow& row, bool hasHash = false);
    void SetHash(TRow& row);
    // Returns the first row with the same key in the active index, or 0.
    int Find(const TRow& row, TRow* found = nullptr);
    void Read(int number, TRow& row);
    void Write(int number, TRow& row);
    void Delete(int number);
    void ForEachRow(const std::function<void(int number, TRow& row)>& visit); // in any order

    // These functions go through the rows in the order of the primary index.
    std::vector<int> RowsInOrder();
    bool ComesBeforeLast(const TRow& row); // compares the columns; false if they are equal
    void CutTo(int rowCount);              // deletes the last rows; -1: none

private:
    void CreateResultTable(TKarteiTableDefinition definition);

    const TKarteiEvaluateFieldEvent FOnField;
    const bool FNeedsHashes;
    std::deque<TKarteiKeySorter> FSuspended; // keys for each index until BuildIndexes()
};

} // namespace kartei
