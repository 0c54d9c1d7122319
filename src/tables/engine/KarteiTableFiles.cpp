// Operations on whole tables, their indexes and their properties.
#include "engine/cursor/TextIndex.h"
#include "engine/maintenance/TableWork.h"
#include "tables/engine/EngineValues.h"
#include "tables/engine/KarteiStore.h"
#include "tables/engine/KarteiTable.h"

using namespace kartei;

// --- New tables ---

void TKarteiTable::PutPrimaryIndexFirst() {
    const auto isPrimary = [](const TKarteiIndexDef& index) {
        return index.Options().testFlag(ixPrimary);
    };
    const auto count = std::count_if(indexDefs_.begin(), indexDefs_.end(), isPrimary);
    if (count > 1) throw EDatabaseError("Only one primary index allowed per table");
    if (count == 0) return;
    const auto primary = std::find_if(indexDefs_.begin(), indexDefs_.end(), isPrimary);
    // Moves the primary index to the front and keeps the order of the others: A, B, P, C becomes
    // P, A, B, C.
    std::rotate(indexDefs_.begin(), primary, primary + 1);
}

// Call this only when all fields are numbered.
TKarteiTableDefinition TKarteiTable::MakeDefinition(const TKarteiTableOptions& options) {
    // Changes the order in indexDefs_ itself, and throws if there are two primary indexes. The
    // loop below can therefore set PrimaryIndex at most once.
    PutPrimaryIndexFirst();
    TKarteiTableDefinition definition;
    definition.LocaleID = options.LocaleID;
    definition.UserMajorVersion = options.UserMajorVersion;
    definition.UserMinorVersion = options.UserMinorVersion;
    definition.Encrypted = options.Encrypted;
    definition.Password = ToAnsi(options.Password);
    definition.Description = ToAnsi(options.Description);
    definition.IndexPageSize = options.IndexPageSize;
    definition.BlobBlockSize = options.BlobBlockSize;
    definition.LastAutoIncID = options.LastAutoIncValue;
    for (const TKarteiFieldDef& field : fieldDefs_) definition.Fields.push_back(field.ToEngine());
    for (const TKarteiIndexDef& index : indexDefs_) {
        if (index.Options().testFlag(ixPrimary)) {
            definition.PrimaryIndex = index.ToEngine(fieldDefs_);
        } else {
            definition.SecondaryIndexes.push_back(index.ToEngine(fieldDefs_));
        }
    }
    TKarteiIndexDef textIndex;
    textIndex.Fields = options.TextIndexFields;
    // ToEngine gets fieldDefs_ to find the fields by name, for example for "Name;Ort". Without
    // text fields, definition.TextIndex keeps its initial value.
    if (!textIndex.Fields.isEmpty()) definition.TextIndex = textIndex.ToEngine(fieldDefs_);
    // Distinguishes a list that isn't set from an empty one: the first leaves the definition's own
    // value, the second is passed on as a list without words.
    if (options.TextIndexStopWords) {
        definition.TextStopWords = ToAnsiList(*options.TextIndexStopWords);
    }
    definition.TextSpaceChars = ToAnsi(options.TextIndexSpaceChars);
    definition.TextIncludeChars = ToAnsi(options.TextIndexIncludeChars);
    return definition;
}

void TKarteiTable::CreateTable(const TKarteiTableOptions& options) {
    CheckInactive();
    for (int i = 0; fieldDefs_.Count() == 0 && i < FieldCount(); ++i) {
        if (Fields(i).FieldKind() == fkData) fieldDefs_.Add(TKarteiFieldDef(Fields(i).Def()));
    }
    // Numbers the fields from 1 in the order of the list and overwrites any numbers they had. This
    // must precede MakeDefinition, which needs numbered fields for the indexes.
    int number = 0;
    for (TKarteiFieldDef& field : fieldDefs_) field.FieldNo = ++number;
    TKarteiTableDefinition definition = MakeDefinition(options);
    // ndClosed, since there is no table yet that could be opened.
    RunWithCursor(ndClosed, [&](TKarteiCursor& cursor) {
        // RunWithCursor has set ReadOnly from the dataset's wish, which must not hinder the
        // creation.
        cursor.ReadOnly = false;
        kartei::CreateTable(cursor, std::move(definition), false, false);
    });
    InvalidateDefinitions();
}

// Gives new fields numbers above all others: with the number of a field that is being deleted, a
// new field would get the old field's values.
void TKarteiTable::AlterTable(const TKarteiTableOptions& options, bool suppressBackups) {
    CheckInactive();
    RunWithCursor(ndClosed, [&](TKarteiCursor& cursor) {
        TKarteiDataHeader header;
        cursor.GetDataHeader(header);
        // If the stored table has 5 fields and the definitions drop the fifth and add two, the new
        // ones get 6 and 7. Starting from the definitions alone, the first new field would get 5
        // and with it the old values.
        int highest = header.FieldCount;
        for (const TKarteiFieldDef& field : fieldDefs_) highest = std::max(highest, field.FieldNo);
        for (TKarteiFieldDef& field : fieldDefs_) {
            if (field.FieldNo == 0) field.FieldNo = ++highest;
        }
        cursor.OnProgress = Forward(OnAlterProgress);
        cursor.OnDataLost = Forward(OnDataLost);
        // MakeDefinition must wait until the loop above has replaced each 0, since it needs
        // numbered fields.
        kartei::AlterTable(cursor, MakeDefinition(options), suppressBackups);
    });
    InvalidateDefinitions();
}

// --- Whole tables ---

void TKarteiTable::DeleteTable() {
    CheckInactive();
    // The definitions in this object stay as they are, so CreateTable can still use them
    // afterwards.
    RunWithCursor(ndClosed, [](TKarteiCursor& cursor) { cursor.DeleteTable(); });
}

void TKarteiTable::RenameTable(const QString& newTableName) {
    CheckInactive();
    RunWithCursor(ndClosed,
                  [&](TKarteiCursor& cursor) { cursor.RenameTable(ToAnsi(newTableName)); });
    // Reached only if the engine has renamed the table. From here on this object refers to the new
    // name, and its definitions count as outdated.
    SetTableName(newTableName);
}

void TKarteiTable::EmptyTable() {
    CheckNotCaching();
    // Ends a pending edit first, since its record is about to disappear.
    if (Active()) PostPendingEdit();
    RunWithCursor(ndExclusive, [](TKarteiCursor& cursor) { cursor.EmptyTable(); });
    // The dataset still holds records from before, so an open one must read again and tell its
    // listeners.
    if (Active()) RereadActiveAndNotify();
}

void TKarteiTable::CopyTable(const QString& newDatabaseName, const QString& newTableName,
                             bool copyData) {
    // The engine copies stored records, so a pending edit would be missing from the copy.
    // CopyToMemory does the same for the same reason.
    if (Active()) PostPendingEdit();
    RunWithCursor(ndShared, [&](TKarteiCursor& cursor) {
        cursor.OnProgress = Forward(OnCopyProgress);
        kartei::CopyTable(cursor, newDatabaseName.toStdString(), ToAnsi(newTableName), true,
                          copyData);
    });
}

void TKarteiTable::CopyToMemory(const QString& newTableName) {
    if (Active()) PostPendingEdit();
    RunWithCursor(ndShared,
                  [&](TKarteiCursor& cursor) { cursor.CopyToMemory(ToAnsi(newTableName)); });
}

void TKarteiTable::OptimizeTable(const QString& indexName, bool suppressBackups) {
    CheckInactive();
    // The cursor is handed over closed but marked exclusive, and OptimizeTable opens what it
    // needs. The other operations with ndClosed that rewrite the table work in the same way.
    RunWithCursor(ndClosed, [&](TKarteiCursor& cursor) {
        cursor.OnProgress = Forward(OnOptimizeProgress);
        kartei::OptimizeTable(cursor, ToAnsi(indexName), suppressBackups);
    });
}

// --- Verifying, repairing, upgrading ---

void TKarteiTable::RunMaintenance(const TSteppedProgressEvent& onProgress, const TLogEvent& onLog,
                                  const TCursorWork& work) {
    // Requires a closed table, so the cursor is a temporary one and the two handlers end with it.
    // On the cursor of an open table they would remain, since RunWithCursor clears only OnProgress
    // and OnDataLost there.
    CheckInactive();
    RunWithCursor(ndClosed, [&](TKarteiCursor& cursor) {
        cursor.OnSteppedProgress = Forward(onProgress);
        cursor.OnLog = Forward(onLog);
        work(cursor);
    });
}

bool TKarteiTable::VerifyTable() {
    bool isSound = false;
    RunMaintenance(OnVerifyProgress, OnVerifyLog,
                   [&](TKarteiCursor& cursor) { isSound = kartei::RepairTable(cursor, true); });
    return isSound;
}

bool TKarteiTable::RepairTable(bool forceIndexRebuild) {
    bool wasSound = false;
    RunMaintenance(OnRepairProgress, OnRepairLog, [&](TKarteiCursor& cursor) {
        wasSound = kartei::RepairTable(cursor, false, false, forceIndexRebuild);
    });
    // Runs whatever the repair has found: the result describes the state before the repair, not
    // whether the definitions have changed.
    InvalidateDefinitions();
    return wasSound;
}

void TKarteiTable::UpgradeTable() {
    RunMaintenance(OnUpgradeProgress, OnUpgradeLog,
                   [](TKarteiCursor& cursor) { kartei::UpgradeTable(cursor); });
    InvalidateDefinitions();
}

// --- Indexes ---

// Sets the dataset's index again after the change, since the engine resets the order and the range.
void TKarteiTable::ChangeIndexes(const TCursorWork& change) {
    CheckNotCaching();
    if (Active()) PostPendingEdit();
    // Runs after a failed change as well, since the engine may have reset the order by then. Only
    // the index definitions become outdated, as the fields stay the same.
    const auto show = [this] {
        indexDefs_.Updated = false;
        if (!Active()) return;
        // The dataset names its index either by name or by its fields. An empty name therefore
        // means that IndexFieldNames counts.
        const bool isFields = IndexName().isEmpty();
        try {
            ApplyIndex(isFields ? IndexFieldNames() : IndexName(), isFields);
        } catch (const EDatabaseError&) {
            ApplyIndex({}, false); // the current index has been deleted
        }
    };
    // The guard covers the case that the change throws. After a successful change, Run() calls
    // `show` as an ordinary step.
    TKarteiScopeGuard done(show);
    RunWithCursor(ndExclusive, change);
    done.Run();
}

void TKarteiTable::AddIndex(const TKarteiIndexDef& index) {
    fieldDefs_.Update();
    // Built before ChangeIndexes, so that a definition the engine can't use throws before a
    // pending edit is posted or the table is touched. The fields must be up to date for this,
    // hence the Update above.
    const TKarteiIndexDefinition definition = index.ToEngine(fieldDefs_);
    ChangeIndexes([&](TKarteiCursor& cursor) {
        cursor.OnProgress = Forward(OnIndexProgress);
        cursor.OnDataLost = Forward(OnDataLost);
        // The engine has separate calls for the two kinds, and ixPrimary alone decides between
        // them.
        if (index.Options().testFlag(ixPrimary)) {
            cursor.AddPrimaryIndex(definition, false);
        } else {
            cursor.AddSecondaryIndex(definition, false);
        }
    });
}

void TKarteiTable::DeleteIndex(const QString& name) {
    ChangeIndexes([&](TKarteiCursor& cursor) { cursor.DeleteIndex(ToAnsi(name)); });
}

void TKarteiTable::DeleteAllIndexes() {
    ChangeIndexes([](TKarteiCursor& cursor) { cursor.DeleteAllIndexes(); });
}

// --- Facts ---

template <class TRead>
auto TKarteiTable::ReadHeader(TRead read) {
    // The result has the type that `read` returns, which must have a default value. Since the
    // return type is deduced from this body, the template can be used only below this point in
    // this file. The cursor of a closed table isn't opened for it, so `read` may ask only for what
    // a closed cursor knows.
    decltype(read(std::declval<TKarteiCursor&>())) result{};
    RunWithCursor(ndClosed, [&](TKarteiCursor& cursor) { result = read(cursor); });
    return result;
}

int TKarteiTable::LocaleID() {
    return ReadHeader([](TKarteiCursor& cursor) { return cursor.LocaleID(); });
}

int TKarteiTable::UserMajorVersion() {
    return ReadHeader([](TKarteiCursor& cursor) { return cursor.UserMajorVersion(); });
}

int TKarteiTable::UserMinorVersion() {
    return ReadHeader([](TKarteiCursor& cursor) { return cursor.UserMinorVersion(); });
}

QString TKarteiTable::VersionNum() {
    // Converts inside the lambda, while the cursor still exists: a temporary one is gone when
    // ReadHeader returns.
    return ReadHeader([](TKarteiCursor& cursor) { return FromAnsi(cursor.VersionNum()); });
}

bool TKarteiTable::Encrypted() {
    return ReadHeader([](TKarteiCursor& cursor) { return cursor.Encrypted(); });
}

QString TKarteiTable::Password() {
    return ReadHeader([](TKarteiCursor& cursor) { return FromAnsi(cursor.Password()); });
}

QString TKarteiTable::Description() {
    return ReadHeader([](TKarteiCursor& cursor) { return FromAnsi(cursor.Description()); });
}

QDateTime TKarteiTable::LastUpdated() {
    return FromEngineTime(ReadHeader([](TKarteiCursor& cursor) { return cursor.LastUpdated(); }));
}

int TKarteiTable::IndexPageSize() {
    return ReadHeader([](TKarteiCursor& cursor) { return cursor.IndexPageSize(); });
}

int TKarteiTable::BlobBlockSize() {
    return ReadHeader([](TKarteiCursor& cursor) { return cursor.BlobBlockSize(); });
}

int TKarteiTable::LastAutoIncValue() {
    return ReadHeader([](TKarteiCursor& cursor) { return cursor.LastAutoIncID(); });
}

int TKarteiTable::LastRecordID() {
    return ReadHeader([](TKarteiCursor& cursor) { return cursor.LastRecordID(); });
}

void TKarteiTable::IncreaseLastRecordIDTo(int value) {
    // With a closed table, this opens a temporary cursor in exclusive mode, since the value is
    // written and not only read.
    RunWithCursor(ndExclusive,
                  [=](TKarteiCursor& cursor) { cursor.IncreaseLastRecordIDTo(value); });
}

QString TKarteiTable::TextIndexFields() {
    QStringList names;
    // Needs an opened cursor, unlike the values from ReadHeader, since it looks up definitions of
    // indexes and fields. The names are collected inside, because `index` refers to data of the
    // cursor.
    RunWithCursor(ndShared, [&](TKarteiCursor& cursor) {
        const TKarteiIndexDefinition& index = cursor.GetIndexDefinition(TextIndexPos);
        for (int i = 0; i < index.KeyFieldCount; ++i) {
            names.append(
                FromAnsi(cursor.GetPhysicalFieldDefinitionByNumber(index.KeyFields[i]).FieldName));
        }
    });
    // The result has the form of TKarteiTableOptions::TextIndexFields, for example "Name;Ort", and
    // can be passed on to a new table.
    return names.join(';');
}

QStringList TKarteiTable::TextIndexStopWords() {
    QStringList words;
    RunWithCursor(ndShared, [&](TKarteiCursor& cursor) {
        // Copies the words out before a temporary cursor and its text index end.
        words = FromAnsiList(cursor.TextIndex().Settings().StopWords);
    });
    return words;
}

QString TKarteiTable::TextIndexSpaceChars() {
    TKarteiCharSet set;
    RunWithCursor(ndShared,
                  [&](TKarteiCursor& cursor) { set = cursor.TextIndex().Settings().SpaceChars; });
    // The text is rebuilt from a set of characters, so their order can differ from the text that
    // was given when the table was created. The same holds for TextIndexIncludeChars.
    return FromAnsi(CharSetToText(set));
}

QString TKarteiTable::TextIndexIncludeChars() {
    TKarteiCharSet set;
    RunWithCursor(ndShared,
                  [&](TKarteiCursor& cursor) { set = cursor.TextIndex().Settings().IncludeChars; });
    return FromAnsi(CharSetToText(set));
}

int TKarteiTable::PhysicalRecordCount() const {
    return OpenCursor().TotalRecordCount();
}

qint64 TKarteiTable::TableSize() const {
    return TableCursor().TableSize();
}
