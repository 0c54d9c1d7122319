// Names the PC that is editing a record, for the message about a lock conflict.
//
// While a record is being edited, an empty file beside its table has the PC in its name. The lock
// itself belongs to the table engine.
#pragma once

#include "tables/engine/KarteiTable.h"

class TEditNote {
public:
    explicit TEditNote(TKarteiTable& table); // the table's current record is being edited
    ~TEditNote();
    TEditNote(const TEditNote&) = delete;

private:
    QString fileName_;
};

// Returns the PC that is editing the current record, or an empty text if it isn't known.
QString EditingPC(TKarteiTable& table);
