// Brings the data of a competition to labels. A label layout implements ILabelFieldDefs and offers
// the fields that a report has for labels. The label output implements ILabelFields and gets the
// texts.
#pragma once

#include "data/export/FeldIds.h"

#include <QString>

#include <initializer_list>

class ILabelFieldDefs {
public:
    virtual ~ILabelFieldDefs() = default;
    // The name is translated where it is shown.
    virtual void InsertFeldDef(const QString& feldname, int feldId) = 0;
    void InsertFeldDefs(std::initializer_list<TFeld> felder) {
        for (const TFeld& feld : felder) InsertFeldDef(feld.Caption, feld.Id);
    }
};

class ILabelFields {
public:
    virtual ~ILabelFields() = default;
    // Writes the text into the current label. If the label has the field several times, `index` n
    // selects the nth one, and 0 selects all of them. Does nothing if the label doesn't have the
    // field.
    virtual void WriteFeld(const QString& text, int feldId, int index = 0) = 0;
};
