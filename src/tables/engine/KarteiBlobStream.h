// Reads and writes the content of a BLOB field like a file.
//
//     TKarteiBlobStream picture(table.FieldByName("Bild"), QIODevice::ReadOnly);
//     image.load(&picture, "PNG");
//
// The content becomes the field's value when the stream is closed or deleted. Memos are 8-bit text
// here.
#pragma once

#include "tables/dataset/Field.h"

#include <QBuffer>

class TKarteiBlobStream : public QBuffer {
public:
    // Writing is only possible while the record is edited or inserted. WriteOnly starts with an
    // empty stream.
    TKarteiBlobStream(TField& field, OpenMode mode);
    ~TKarteiBlobStream() override;

    void close() override;
    void SetSize(int size); // cuts the content or extends it with zeros

private:
    TField& field_;
    QByteArray content_;
    QByteArray stored_;
};
