// The rows of a view as people saw them when they began to type.
//
// Who types down a list without looking means these. But each save reads all records again, and
// other PCs may have added and deleted some since.
#pragma once

#include "tables/dataset/Dataset.h"

#include <vector>

class TZNGridView;

class TSeenRows {
public:
    explicit TSeenRows(const TZNGridView& view) : view_(view) {}

    void Keep(); // those of now, unless some are kept
    void Forget();

    // Where Down leads. -1: that row has gone. Until the focus arrives people take themselves to be
    // there in any case, so next time it is about the one behind it.
    int Below();
    void Arrived() { meant_.reset(); }
    bool IsFocusBehind() const { return meant_.has_value(); }

private:
    struct TRow {
        TBookmark Bookmark; // of a dataset's record
        int Record;
        int Group; // the level of a heading, else -1
    };
    int RowOf(const TRow& seen) const;
    std::size_t FocusedPlace() const; // among them; their number if it is none of them

    const TZNGridView& view_;
    std::vector<TRow> rows_;
    std::optional<std::size_t> meant_; // the one where people take themselves to be
};
