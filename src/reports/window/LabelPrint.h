// The output to which a report window writes its labels, one after the other.
#pragma once

#include "data/export/LabelFields.h"

class ILabelPrint : public ILabelFields {
public:
    // Starts a new group of labels. headerIndex is the index of its header line in the report, or
    // -1.
    virtual void WriteNewHeader(int headerIndex = -1) = 0;
    virtual void WriteNewLabel() = 0; // starts a label; the next fields and pictures belong to it

    // Writes the text into all fields of the label, except for fixed texts and lines.
    virtual void WriteFeldtextAll(const QString& text) = 0;
    virtual void WriteDaze(const QString& dateiname) = 0; // adds a picture to this label only
    // Removes the text that was written into the current label's fields with this ID.
    virtual void DeleteFields(int feldId) = 0;
};
