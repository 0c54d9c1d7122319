// Reads and writes the content of a BLOB field like a file.
//
//     TKarteiBlobStream picture(table.FieldByName("Bild"), QIODevice::ReadOnly);
//     image.load(&picture, "PNG");
//
// What was written becomes the field's value when the stream closes, at its end at the latest. A
// memo is 8-bit text here.
#pragma once

#include "tables/dataset/Field.h"

#include <QBuffer>

class TKarteiBlobStream : public QBuffer {
public:
    // To write, the record must be in its edit or insert state. WriteOnly begins with nothing.
    TKarteiBlobStream(TField& field, OpenMode mode);
    ~TKarteiBlobStream() override;

    void close() override;
    void SetSize(int size); // cuts the content, or fills it up with zeros

private:
    TField& field_;
    QByteArray content_;
    QByteArray stored_;
};
