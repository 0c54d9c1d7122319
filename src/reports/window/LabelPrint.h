// The labels of a running output. A report window writes them one after the other, each with its
// fields.
#pragma once

#include "data/export/LabelFields.h"

class ILabelPrint : public ILabelFields {
public:
    // The labels of another group follow; its header is that line of the report, if any.
    virtual void WriteNewHeader(int headerIndex = -1) = 0;
    virtual void WriteNewLabel() = 0; // fields and pictures from now on are its

    // Into all fields of the label but fixed texts and lines.
    virtual void WriteFeldtextAll(const QString& text) = 0;
    virtual void WriteDaze(const QString& dateiname) = 0; // a picture that only this label has
    virtual void DeleteFields(int feldId) = 0;            // takes back what was written into them
};
