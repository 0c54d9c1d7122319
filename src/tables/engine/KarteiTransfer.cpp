#include "tables/engine/KarteiTransfer.h"

#include "engine/cursor/Cursor.h"
#include "engine/transfer/Streams.h"
#include "engine/transfer/TextFiles.h"
#include "tables/dataset/AnsiText.h"

#include <QBuffer>
#include <QFileDevice>

using namespace kartei;

namespace {

std::vector<int> FieldPositions(const TKarteiCursor& cursor, const QStringList& names,
                                bool zeroIfUnknown) {
    std::vector<int> fields;
    for (int i = 1; names.isEmpty() && i <= cursor.FieldCount(); ++i) {
        if (!cursor.GetFieldDefinitionByPos(i).Hidden) fields.push_back(i);
    }
    for (const QString& name : names) {
        const bool skips = zeroIfUnknown && !cursor.FieldExists(ToAnsi(name));
        fields.push_back(skips ? 0 : cursor.GetFieldPos(ToAnsi(name)));
    }
    return fields;
}

[[noreturn]] void RaiseDeviceError(TKarteiErrorCode code, const TKarteiCursor& cursor,
                                   const QIODevice& device) {
    RaiseError(code,
               {.TableName = cursor.ProperTableName(), .Message = ToAnsi(device.errorString())});
}

} // namespace

void ImportRecords(TKarteiCursor& cursor, const QString& fileToImport,
                   const TKarteiTextFormat& format, const QStringList& fieldsToImport) {
    ImportTable(cursor, fileToImport.toStdString(), FieldPositions(cursor, fieldsToImport, true),
                format);
}

void ExportRecords(TKarteiCursor& cursor, const QString& exportToFile,
                   const TKarteiTextFormat& format, const QStringList& fieldsToExport) {
    ExportTable(cursor, exportToFile.toStdString(), FieldPositions(cursor, fieldsToExport, false),
                format);
}

void LoadRecords(TKarteiCursor& cursor, QIODevice& source) {
    if (!source.isReadable() || !source.reset()) {
        RaiseDeviceError(KARTEI_LOADSTREAMERROR, cursor, source);
    }
    TKarteiBytes bytes(static_cast<std::size_t>(source.size()));
    if (source.read(reinterpret_cast<char*>(bytes.data()), std::ssize(bytes)) !=
        std::ssize(bytes)) {
        RaiseDeviceError(KARTEI_LOADSTREAMERROR, cursor, source);
    }
    LoadFromStream(cursor, bytes);
}

void SaveRecords(TKarteiCursor& cursor, QIODevice& destination) {
    const TKarteiBytes bytes = SaveToStream(cursor);
    const qint64 size = std::ssize(bytes);
    auto* const file = qobject_cast<QFileDevice*>(&destination);
    const bool isWritten =
        destination.isWritable() && destination.reset() &&
        destination.write(reinterpret_cast<const char*>(bytes.data()), size) == size &&
        (!file || (file->flush() && file->resize(size)));
    if (!isWritten) RaiseDeviceError(KARTEI_SAVESTREAMERROR, cursor, destination);
    if (auto* const buffer = qobject_cast<QBuffer*>(&destination)) buffer->buffer().truncate(size);
}
