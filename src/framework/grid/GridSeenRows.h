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
    void Moved() { missing_.reset(); } // the focus has gone to another row

    bool IsMissing() const { return missing_.has_value(); }

    // Where Down leads from the focused row. -1: that row has gone. People take themselves to be
    // there, so next time it is about the one behind it.
    int Below();

private:
    struct TRow {
        TBookmark Bookmark; // of a dataset's record
        int Record;
        int Group; // the level of a heading, else -1
    };
    int RowOf(const TRow& seen) const;

    const TZNGridView& view_;
    std::vector<TRow> rows_;
    std::optional<std::size_t> missing_; // the row where people take themselves to be
};
