/*
 * Edits a field's content in a memory buffer, which close() puts into the field if it differs from
 * what the field held at the start.
 */
#include "tables/engine/KarteiBlobStream.h"

#include "tables/dataset/AnsiText.h"
#include "tables/dataset/Dataset.h"

static QByteArray ContentOf(const TField& field) {
    if (field.DataType() != ftMemo) return field.Value().toByteArray();
    return QByteArray::fromStdString(ToAnsi(field.AsString()));
}

TKarteiBlobStream::TKarteiBlobStream(TField& field, OpenMode mode) : field_(field) {
    const TDataSetState state = field.DataSet().State();
    if (mode.testFlag(WriteOnly)) {
        if (state != dsEdit && state != dsInsert) {
            throw EDatabaseError("Dataset is not in edit or insert mode");
        }
        if (field.ReadOnly()) {
            throw EDatabaseError(
                QString("Field '%1' cannot be modified").arg(field.DisplayLabel()).toStdString());
        }
    }
    // Kept for WriteOnly too, so closing such a stream without writing clears a field that had
    // content.
    stored_ = ContentOf(field);
    if (mode != WriteOnly) content_ = stored_;
    setBuffer(&content_);
    open(mode);
}

// After an explicit close() this does nothing, since the stream is no longer writable. Errors
// can't leave a destructor, so they are handled here.
TKarteiBlobStream::~TKarteiBlobStream() {
    try {
        close();
    } catch (...) {
        TDataSet::HandleException();
    }
}

void TKarteiBlobStream::SetSize(int size) {
    if (isWritable()) content_.resize(size, '\0');
}

void TKarteiBlobStream::close() {
    // Must be evaluated before QBuffer::close(), which resets the open mode.
    const bool isChanged = isWritable() && content_ != stored_;
    QBuffer::close();
    if (!isChanged) return;
    if (field_.DataType() == ftMemo) {
        field_.SetValue(FromAnsi({content_.data(), static_cast<std::size_t>(content_.size())}));
    } else {
        field_.SetValue(content_);
    }
}
