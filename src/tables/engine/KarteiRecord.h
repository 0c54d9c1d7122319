// One record of an engine table, for the handlers of the engine's events and of cached updates:
// they see what is about to be stored or deleted, and may still change it.
//
//     engine.BeforeUpdateTrigger = [](auto&, auto&, const QString& table, TKarteiRecord& team) {
//         if (team.OldValue("KatNr") != team.GetFieldValue("KatNr")) …
//     };
//
// What is written goes straight into the engine's record. Where that is too late, as in an After
// trigger, writing changes nothing. Once the handler has returned, all fields are Null.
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

    // An unknown name raises. Several are separated by ";" and have a QVariantList.
    QVariant GetFieldValue(const QString& fieldNames) const;
    void SetFieldValue(const QString& fieldNames, const QVariant& value);
    QVariant OldValue(const QString& fieldName) const { return FieldByName(fieldName).OldValue(); }
    // For reading only where the record can't be changed.
    std::unique_ptr<TKarteiBlobStream> CreateBlobStream(TField& field,
                                                        QIODevice::OpenMode mode) const;

    bool IsEditing() const { return shown_.IsEditing; }
    bool Modified() const { return modified_; }
    int RecNo() const { return shown_.Number; }
    int RecordID() const;
    QString RecordHash() const; // 32 hexadecimal digits
    int RecordSize() const { return cursor_.RecordSize(); }

    // --- For whoever calls the handlers ---

    // A cursor has one with the table's stored fields, for triggers, and one with its own.
    static TKarteiRecord& Of(kartei::TKarteiCursor& cursor, kartei::TKarteiNumbering numbering);
    // Until the guard ends. The old record, as it was before the change, may be missing.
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
        std::uint8_t* Record = nullptr; // the engine's
        std::uint8_t* OldRecord = nullptr;
        bool IsEditing = false;
    };

    TKarteiRecord(kartei::TKarteiCursor& cursor, kartei::TKarteiNumbering numbering);
    TShown Exchange(const TShown& shown);

    kartei::TKarteiCursor& cursor_;
    const std::vector<TKarteiColumn> columns_;
    TShown shown_;
    bool modified_ = false;
    std::unique_ptr<TDataSet> dataSet_; // has the fields
};
