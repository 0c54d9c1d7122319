// Who edits which record, so that a conflict of locks can name the PC.
//
// While somebody edits a record, a small file beside its table says so. It only helps people to
// find each other: the lock itself is the table engine's, and without the file everything works as
// well.
#pragma once

#include "tables/engine/KarteiTable.h"

class TEditNote {
public:
    explicit TEditNote(TKarteiTable& table); // its active record is being edited
    ~TEditNote();
    TEditNote(const TEditNote&) = delete;

private:
    QString fileName_;
};

// The PC where the active record is being edited; empty when it isn't known.
QString EditingPC(TKarteiTable& table);
