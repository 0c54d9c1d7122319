// Interfaces for labels. A label layout implements ILabelFieldDefs, and gets the fields that a
// report has for labels. The label output implements ILabelFields, and gets the texts.
#pragma once

#include "data/export/FeldIds.h"

#include <QString>

#include <initializer_list>

class ILabelFieldDefs {
public:
    virtual ~ILabelFieldDefs() = default;
    // `feldname` is German, for MLText.
    virtual void InsertFeldDef(const QString& feldname, int feldId) = 0;
    void InsertFeldDefs(std::initializer_list<TFeld> felder) {
        for (const TFeld& feld : felder) InsertFeldDef(feld.Caption, feld.Id);
    }
};

class ILabelFields {
public:
    virtual ~ILabelFields() = default;
    // Writes the text into the current label, if it has the field. If a label has the field several
    // times, `occurrence` n selects the nth one, and 0 all of them.
    virtual void WriteFeld(const QString& text, int feldId, int occurrence = 0) = 0;
};
