/*
 * Translates field definitions between the dataset's form, the engine's form and TKarteiFieldDef,
 * which stands between them. Both directions search the same table, StoredTypes, so the order of
 * its rows matters as well as their content. The type must be set before the size, because setting
 * the type replaces the size, and SetSize checks against the current type. Additions to the list
 * end in Insert, which refuses a field without a name.
 */
#include "tables/engine/KarteiFieldDefs.h"

#include "tables/dataset/AnsiText.h"

namespace {

using namespace kartei;

const int MaxDecimals = 32;

// One row of the table below. UsualSize stays 0 for types that have no size of their own.
struct TStoredType {
    TFieldType DataType;
    TKarteiDataType EngineType;
    TKarteiSubType SubType = subNone;
    int UsualSize = 0;
};

// The types of fields, and how the engine stores them. If two types are stored in the same way, a
// field that is read from a table gets the first of them.
const TStoredType StoredTypes[] = {
    {ftString, dtString, subNone, 20},
    {ftFixedChar, dtString, subFixedChar, 20},
    {ftGuid, dtString, subGUID, 38},
    {ftWideString, dtString, subNone, 20},
    {ftSmallint, dtSmallInt},
    {ftInteger, dtInteger},
    {ftWord, dtWord},
    {ftAutoInc, dtInteger, subAutoInc},
    {ftLargeint, dtLargeInt},
    {ftFloat, dtFloat},
    {ftCurrency, dtFloat, subMoney},
    {ftBCD, dtBcd, subNone, 4},
    {ftBoolean, dtBoolean},
    {ftDate, dtDate},
    {ftTime, dtTime},
    {ftDateTime, dtTimestamp},
    {ftBytes, dtBytes, subNone, 16},
    {ftVarBytes, dtVarBytes, subNone, 16},
    {ftMemo, dtBlob, subMemo},
    {ftGraphic, dtBlob, subGraphic},
    {ftBlob, dtBlob},
};

// Stands for "not found", so the searches can return a reference and needn't throw. Callers
// recognize it by ftUnknown or dtUnknown.
const TStoredType NoType = {ftUnknown, dtUnknown};

const TStoredType& StoredType(TFieldType dataType) {
    for (const TStoredType& type : StoredTypes) {
        if (type.DataType == dataType) return type;
    }
    return NoType;
}

// An unknown sub-type is treated like subNone.
const TStoredType& StoredType(int engineType, int subType) {
    // An exact match wins at once; otherwise the first row with subNone is kept as a fallback. A
    // dtBlob with an unknown sub-type thus becomes ftBlob, although ftMemo and ftGraphic stand
    // before it, and a plain dtString becomes ftString, not ftWideString.
    const TStoredType* found = &NoType;
    for (const TStoredType& type : StoredTypes) {
        if (type.EngineType != engineType) continue;
        if (type.SubType == subType) return type;
        if (type.SubType == subNone && found == &NoType) found = &type;
    }
    return *found;
}

bool HasLength(int engineType) {
    return engineType == dtString || engineType == dtBytes || engineType == dtVarBytes;
}

// The meaning of a size depends on the type: a length from 1 for strings and bytes, 0 to 32
// decimals for ftBCD, and nothing but 0 for the rest, so 4 is refused for ftInteger.
bool IsValidSize(TFieldType dataType, int size) {
    const int engineType = StoredType(dataType).EngineType;
    if (HasLength(engineType)) return size >= 1 && size <= MaxStringLength;
    return size >= 0 && size <= (engineType == dtBcd ? MaxDecimals : 0);
}

} // namespace

TKarteiFieldDef::TKarteiFieldDef(const TFieldDef& def) : Name(def.Name), Required(def.Required) {
    SetDataTypeAndUsualSize(def.DataType);
    SetSize(def.Size);
}

TKarteiFieldDef::TKarteiFieldDef(const TKarteiFieldDefinition& definition)
    : Name(FromAnsi(definition.FieldName)),
      FieldNo(definition.FieldNum),
      Required(definition.Required),
      DefaultValue(FromAnsi(definition.Default)),
      MinValue(FromAnsi(definition.Minimum)),
      MaxValue(FromAnsi(definition.Maximum)),
      Description(FromAnsi(definition.Description)),
      CharCase(static_cast<TFieldCharCase>(definition.CharCase)),
      Compression(definition.Compression),
      dataType_(StoredType(definition.DataType, definition.SubType).DataType) {
    // Sets the size directly, without the check in SetSize, so reading an existing table doesn't
    // throw here. Other types keep 0.
    if (HasLength(definition.DataType)) size_ = definition.Length;
    if (definition.DataType == dtBcd) size_ = definition.Decimals;
}

TKarteiFieldDefinition TKarteiFieldDef::ToEngine() const {
    const TStoredType& type = StoredType(dataType_);
    TKarteiFieldDefinition definition;
    definition.FieldNum = static_cast<std::uint16_t>(FieldNo);
    definition.FieldName = ToAnsi(Name);
    definition.Description = ToAnsi(Description);
    definition.DataType = type.EngineType;
    definition.SubType = type.SubType;
    if (HasLength(type.EngineType)) definition.Length = static_cast<std::uint16_t>(size_);
    // Must follow the line above: a GUID is stored as a string too, but its length is 38 whatever
    // size_ says.
    if (dataType_ == ftGuid) definition.Length = static_cast<std::uint16_t>(type.UsualSize);
    if (dataType_ == ftBCD) definition.Decimals = static_cast<std::uint8_t>(size_);
    definition.Required = Required;
    definition.CharCase = CharCase;
    definition.Minimum = ToAnsi(MinValue);
    definition.Maximum = ToAnsi(MaxValue);
    definition.Default = ToAnsi(DefaultValue);
    // Limits the value before the cast, which would otherwise wrap around: 256 would become 0, and
    // -1 would become 255.
    definition.Compression = static_cast<std::uint8_t>(std::clamp(Compression, 0, 255));
    return definition;
}

// The table numbers new records itself, so a counter is never a required field.
TFieldDef TKarteiFieldDef::ToFieldDef() const {
    return {Name, dataType_, size_, Required && dataType_ != ftAutoInc};
}

void TKarteiFieldDef::SetDataTypeAndUsualSize(TFieldType value) {
    dataType_ = value;
    size_ = StoredType(value).UsualSize;
}

void TKarteiFieldDef::SetSize(int value) {
    // A size of 0 passes for every type and is stored as it is, replacing the usual size. With
    // ftUnknown there is no rule to check against, so any size is accepted.
    if (value != 0 && dataType_ != ftUnknown && !IsValidSize(dataType_, value)) {
        throw EDatabaseError("Ungültige Feldgröße");
    }
    size_ = value;
}

// For a type without a row the result has dtUnknown, which callers must check for.
TKarteiFieldDefinition EngineTypeOf(TFieldType dataType) {
    TKarteiFieldDefinition definition;
    definition.DataType = StoredType(dataType).EngineType;
    definition.SubType = StoredType(dataType).SubType;
    return definition;
}

// --- The list ---

TKarteiFieldDef& TKarteiFieldDefs::Add(const QString& name, TFieldType dataType, int size,
                                       bool required, const QString& defaultValue,
                                       const QString& minValue, const QString& maxValue,
                                       const QString& description, TFieldCharCase charCase,
                                       int compression) {
    // Built completely before it is added, so an invalid size throws while the list is still
    // unchanged.
    TKarteiFieldDef def;
    def.Name = name;
    def.SetDataTypeAndUsualSize(dataType);
    def.SetSize(size);
    def.Required = required;
    def.DefaultValue = defaultValue;
    def.MinValue = minValue;
    def.MaxValue = maxValue;
    def.Description = description;
    def.CharCase = charCase;
    def.Compression = compression;
    return Add(def);
}

TKarteiFieldDef& TKarteiFieldDefs::Insert(int index, const TKarteiFieldDef& def) {
    if (def.Name.isEmpty()) Raise("Feldname fehlt");
    // The index may be from 0 to Count(), where Count() appends. Use the returned reference only
    // until the list changes again.
    return *defs_.insert(defs_.begin() + index, def);
}

TKarteiFieldDef& TKarteiFieldDefs::Find(const QString& name) {
    // Casting away const is allowed here because this overload is only called on a list that isn't
    // const.
    return const_cast<TKarteiFieldDef&>(std::as_const(*this).Find(name));
}

const TKarteiFieldDef& TKarteiFieldDefs::Find(const QString& name) const {
    if (const TKarteiFieldDef* def = FindDef(name)) return *def;
    Raise(QString("Das Feld '%1' wurde nicht gefunden").arg(name));
}

const TKarteiFieldDef* TKarteiFieldDefs::FindByNo(int fieldNo) const {
    for (const TKarteiFieldDef& def : defs_) {
        // Fields that aren't numbered yet have 0, so a search for 0 finds the first of them.
        if (def.FieldNo == fieldNo) return &def;
    }
    return nullptr;
}
