// How the data of a competition reach labels. The label layout offers the fields that a report has
// for its labels; the label output takes their texts.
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
    // Into the label begun last. Index n is the nth field of that id on the label, 0 all of them.
    // A label without the field leaves the text out.
    virtual void WriteFeld(const QString& text, int feldId, int index = 0) = 0;
};
