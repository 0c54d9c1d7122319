// Which variants of a course in simple mode the numbers of a distribution mean that the program has
// written.
//
// Courses that were deleted and imported anew have their variants in the order of that file. So the
// list also has the controls: where they say that its numbers aren't those of now any more, they
// decide. People change numbers in a present list, and leave the controls beside them; then one
// number has several controls, or several numbers have the same.
#pragma once

#include "courses/import/Varianten.h"

#include <optional>
#include <set>

class TListNummern {
public:
    void Add(int tbNr, const QList<int>& posten); // of all lines, before the first one is looked up
    // The present number; 0 when that can't be told.
    int Find(int tbNr, const QList<TVariante>& varianten);
    bool AreFormer() const { return haveMoved_.value_or(false); } // so that controls have decided

private:
    bool HaveMoved(const QList<TVariante>& varianten) const;

    std::map<int, std::set<QList<int>>> posten_; // by number
    std::optional<bool> haveMoved_;
};
