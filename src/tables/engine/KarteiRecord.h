// The record that handlers of triggers and cached updates get. They see what is about to be stored
// or deleted, and may still change it.
//
//     engine.BeforeUpdateTrigger = [](auto&, auto&, const QString& table, TKarteiRecord& team) {
//         if (team.OldValue("KatNr") != team.GetFieldValue("KatNr")) …
//     };
//
// Values are written directly into the engine's record. In an After trigger, writing has no effect.
// After the handler has returned, all fields are Null.
#pragma once

#include "tables/dataset/Dataset.h"
#include "tables/engine/KarteiBlobStream.h"
#include "tables/engine/KarteiColumn.h"

#include <QStringList>

class TKarteiRecord {
public:
    ~TKarteiRecord();

    int FieldCount() const { return dataSet_->FieldCount(); }
    TField& Fields(int index) const { return dataSet_->Fields(index); }
    TField& FieldByName(const QString& name) const { return dataSet_->FieldByName(name); }
    TField* FindField(const QString& name) const { return dataSet_->FindField(name); }
    QStringList GetFieldNames() const;

    // Throws if a name is unknown. For several names, separated by ";", the value is a
    // QVariantList.
    QVariant GetFieldValue(const QString& fieldNames) const;
    void SetFieldValue(const QString& fieldNames, const QVariant& value);
    QVariant OldValue(const QString& fieldName) const { return FieldByName(fieldName).OldValue(); }
    // The stream is read-only if the record can't be changed.
    std::unique_ptr<TKarteiBlobStream> CreateBlobStream(TField& field,
                                                        QIODevice::OpenMode mode) const;

    bool IsEditing() const { return shown_.IsEditing; }
    bool Modified() const { return modified_; }
    int RecNo() const { return shown_.Number; }
    int RecordID() const;
    QString RecordHash() const; // 32 hexadecimal digits
    int RecordSize() const { return cursor_.RecordSize(); }

    // --- For the code that calls the handlers ---

    // Returns one of the cursor's two record objects: fnStored for triggers, with the table's
    // stored fields; fnCursor for cached updates, with the cursor's fields.
    static TKarteiRecord& Of(kartei::TKarteiCursor& cursor, kartei::TKarteiNumbering numbering);
    // Makes this object give access to `record` until the returned guard is destroyed. `oldRecord`
    // has the values before the edit, and may be nullptr.
    [[nodiscard]] auto Show(int recordNumber, void* record, void* oldRecord, bool isEditing) {
        const TShown former = Exchange({recordNumber, static_cast<std::uint8_t*>(record),
                                        static_cast<std::uint8_t*>(oldRecord), isEditing});
        return kartei::TKarteiScopeGuard([this, former] { Exchange(former); });
    }

private:
    class TValues;
    class TStore;
    class TKarteiRecordDataSet;
    struct TShown {
        int Number = 0;
        std::uint8_t* Record = nullptr; // in the engine's format
        std::uint8_t* OldRecord = nullptr;
        bool IsEditing = false;
    };

    TKarteiRecord(kartei::TKarteiCursor& cursor, kartei::TKarteiNumbering numbering);
    TShown Exchange(const TShown& shown);

    kartei::TKarteiCursor& cursor_;
    const std::vector<TKarteiColumn> columns_;
    TShown shown_;
    bool modified_ = false;
    std::unique_ptr<TDataSet> dataSet_; // provides the fields
};
