/*
 * Keeps named values together with a field type and converts them when they are read, not when
 * they are set. SetValue() and Set() store the value as given; ValueAs() converts it for a
 * requested type, and GetData() and SetData() translate to and from the engine's bytes. ToToken()
 * adds type and Null state to these bytes, and the list's Pack() and Unpack() carry whole lists to
 * and from the engine's record. Access by index goes through the name, so parameters of the same
 * name share the first one's value.
 */
#include "tables/engine/KarteiParams.h"

#include "engine/expression/ParamRecord.h"
#include "engine/support/Decimals.h"
#include "engine/support/FieldValues.h"
#include "tables/dataset/AnsiText.h"
#include "tables/dataset/NamedValues.h"
#include "tables/engine/KarteiColumn.h"
#include "tables/engine/KarteiDataSet.h"
#include "tables/engine/KarteiFieldDefs.h"

#include <QBuffer>
#include <QFile>
#include <QSaveFile>

#include <cmath>

using namespace kartei;

namespace {

[[noreturn]] void Raise(const QString& text) {
    throw EDatabaseError(text.toStdString());
}

bool HoldsBytes(TFieldType type) {
    return type == ftBytes || type == ftVarBytes || type == ftBlob || type == ftGraphic;
}

// Returns ftUnknown for variant types outside the table, and so for QVariant(): a parameter whose
// first value is Null stays without a type until a later value brings one.
TFieldType TypeOfValue(const QVariant& value) {
    static const std::pair<int, TFieldType> types[] = {
        {QMetaType::Short, ftSmallint},     {QMetaType::UChar, ftSmallint},
        {QMetaType::UShort, ftWord},        {QMetaType::Int, ftInteger},
        {QMetaType::UInt, ftInteger},       {QMetaType::Long, ftLargeint},
        {QMetaType::LongLong, ftLargeint},  {QMetaType::Float, ftFloat},
        {QMetaType::Double, ftFloat},       {QMetaType::Bool, ftBoolean},
        {QMetaType::QString, ftString},     {QMetaType::QByteArray, ftBlob},
        {QMetaType::QDate, ftDate},         {QMetaType::QTime, ftTime},
        {QMetaType::QDateTime, ftDateTime},
    };
    for (const auto& [typeId, type] : types) {
        if (typeId == value.typeId()) return type;
    }
    return ftUnknown;
}

} // namespace

// --- One parameter ---

void TKarteiParam::ClearAndSetDataType(TFieldType value) {
    dataType_ = value;
    Clear();
}

void TKarteiParam::SetValue(const QVariant& value) {
    if (dataType_ == ftUnknown) dataType_ = TypeOfValue(value);
    // IsNull() tests isValid(), so a null variant that still carries a type must be replaced by
    // QVariant().
    value_ = value.isNull() ? QVariant() : value;
    Bound = true;
}

// The type is set first, so SetValue() guesses one only for ftUnknown. The value isn't converted
// here: SetAsWord(5) stores an int beside ftWord.
void TKarteiParam::Set(TFieldType dataType, const QVariant& value) {
    dataType_ = dataType;
    SetValue(value);
}

QVariant TKarteiParam::ValueAs(TFieldType dataType) const {
    QVariant value = value_;
    // Text and bytes are exchanged through the 8-bit encoding before the general conversion. Memos
    // count as text here, so AsString() can read a BLOB.
    if (value.typeId() == QMetaType::QByteArray && !HoldsBytes(dataType)) {
        value = FromAnsi(value.toByteArray().toStdString());
    } else if (value.typeId() == QMetaType::QString && HoldsBytes(dataType)) {
        value = QByteArray::fromStdString(ToAnsi(value.toString()));
    }
    return ToFieldValue({Name, dataType}, value);
}

QString TKarteiParam::AsString() const {
    if (value_.typeId() == QMetaType::Bool) return value_.toBool() ? "Wahr" : "Falsch";
    return ValueAs(ftMemo).toString();
}

double TKarteiParam::AsCurrency() const {
    return std::round(AsFloat() * CurrencyUnit) / CurrencyUnit;
}

// Changes the type unless this would change the value: 2.5 must not become 3.
void TKarteiParam::AdoptTypeIfLossless(TFieldType dataType) {
    if (dataType == ftUnknown || dataType == dataType_) return;
    try {
        // Tries the change on a copy and compares both values in the old type. As ftFloat, 2.0
        // becomes the integer 2, returns as 2.0, and the new type is adopted; 2.5 returns as a
        // different number, and ftFloat stays. Only dataType_ changes, never value_.
        TKarteiParam converted;
        converted.dataType_ = dataType;
        converted.value_ = ValueAs(dataType);
        // The way through the engine's bytes also reveals what its storage format would lose. Null
        // is left out because the bytes alone can't tell it from an empty text or zero.
        if (!converted.IsNull()) converted.SetData(converted.GetData());
        if (converted.ValueAs(dataType_) == ValueAs(dataType_)) dataType_ = dataType;
    } catch (const EError&) {
        // The value stays as it is. The engine will report what is wrong.
    }
}

// --- Fields, datasets, streams ---

void TKarteiParam::AssignField(const TField& field) {
    AssignFieldValue(field, field.Value());
    Name = field.FieldName();
}

void TKarteiParam::AssignFieldValue(const TField& field, const QVariant& value) {
    Set(field.DataType(), value);
}

void TKarteiParam::AssignTo(TField& field) const {
    field.SetValue(ValueAs(field.DataType()));
}

void TKarteiParam::AssignLines(const QStringList& lines) {
    // The last line gets a line break too, so a list with one empty line differs from an empty
    // list.
    SetAsMemo(lines.isEmpty() ? QString() : lines.join("\r\n") + "\r\n");
}

void TKarteiParam::AssignRecordsAsBlob(TKarteiDataSet& dataSet) {
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    dataSet.SaveToStream(buffer);
    SetAsBlob(buffer.data());
}

void TKarteiParam::AssignTo(TKarteiDataSet& dataSet) const {
    QBuffer buffer;
    // QBuffer ignores setData() once it is open.
    buffer.setData(AsBlob());
    buffer.open(QIODevice::ReadOnly);
    dataSet.LoadFromStream(buffer);
}

void TKarteiParam::LoadFromStream(QIODevice& source, TFieldType blobType) {
    if (!source.isReadable() || !source.reset()) Raise(Name + ": " + source.errorString());
    const QByteArray bytes = source.readAll();
    // readAll() can't report an error, so a failed read shows only in the length. The parameter is
    // still unchanged at this point.
    if (bytes.size() != source.size()) Raise(Name + ": " + source.errorString());
    Set(blobType, bytes);
}

void TKarteiParam::SaveToStream(QIODevice& destination) const {
    const QByteArray bytes = AsBlob();
    const bool isWritten =
        destination.isWritable() && destination.reset() && destination.write(bytes) == bytes.size();
    if (!isWritten) Raise(Name + ": " + destination.errorString());
}

void TKarteiParam::LoadFromFile(const QString& fileName, TFieldType blobType) {
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly)) Raise(fileName + ": " + file.errorString());
    LoadFromStream(file, blobType);
}

void TKarteiParam::SaveToFile(const QString& fileName) const {
    // QSaveFile replaces the target only in commit(). If SaveToStream() throws, the old file stays
    // as it was.
    QSaveFile file(fileName);
    if (file.open(QIODevice::WriteOnly)) SaveToStream(file);
    if (!file.isOpen() || !file.commit()) Raise(fileName + ": " + file.errorString());
}

// --- The engine's form ---

void TKarteiParam::CheckType() const {
    if (dataType_ == ftUnknown) Raise(QString("Typ für Feld '%1' ist unbekannt").arg(Name));
}

// Bytes are returned as they are, and texts with a final zero byte, so "Ab" takes three bytes.
// Other types fill a size that depends on the type, not on the value. Null yields zero bytes here,
// or none for byte types, which is why ToToken() passes it separately.
QByteArray TKarteiParam::GetData() const {
    CheckType();
    if (HoldsBytes(dataType_)) return AsBlob();
    if (IsTextField(dataType_)) return QByteArray::fromStdString(ToAnsi(AsString()) + '\0');
    std::uint8_t stored[ValueBufferSize] = {};
    if (const QVariant value = ValueAs(dataType_); value.isValid()) {
        ToEngineValue({Name, dataType_, BcdDecimals}, value, stored);
    }
    const TKarteiFieldDefinition type = EngineTypeOf(dataType_);
    return {reinterpret_cast<const char*>(stored), MaxDataSize(type.DataType, type.SubType)};
}

void TKarteiParam::SetData(const QByteArray& data) {
    CheckType();
    if (HoldsBytes(dataType_)) return SetValue(data);
    // Reads up to the first zero byte, so the terminator from GetData() doesn't become part of the
    // text.
    if (IsTextField(dataType_)) return SetValue(FromAnsi(data.constData()));
    // Pads short data with zeros, so that the conversion can't read past its end.
    const QByteArray stored = data.leftJustified(ValueBufferSize, '\0');
    SetValue(FromEngineValue(dataType_, reinterpret_cast<const std::uint8_t*>(stored.data()), 0));
}

void TKarteiParam::ToToken(TKarteiExprToken& token) const {
    if (dataType_ == ftUnknown) Raise(QString("No parameter type for parameter '%1'").arg(Name));
    const QByteArray data = GetData();
    // Byte values above MaxStringLength are sent as ftBlob if their type isn't a BLOB type
    // already. The parameter keeps its own type.
    const bool isLong = HoldsBytes(dataType_) && data.size() > MaxStringLength;
    const TKarteiFieldDefinition type =
        EngineTypeOf(isLong && !IsBlobField(dataType_) ? ftBlob : dataType_);
    token.SetType(type.DataType, type.SubType, data.size());
    if (dataType_ == ftBCD) token.DataDecimals = BcdDecimals;
    std::copy(data.begin(), data.end(), token.Value.Data());
    // For ftFixedChar only a missing value counts as Null, for other types also one that converts
    // to an invalid variant.
    token.IsNull = dataType_ == ftFixedChar ? IsNull() : !ValueAs(dataType_).isValid();
}

// --- The list ---

TKarteiParam& TKarteiParams::operator[](int index) {
    return const_cast<TKarteiParam&>(std::as_const(*this)[index]);
}

const TKarteiParam& TKarteiParams::operator[](int index) const {
    const TKarteiParam& param = params_.at(static_cast<std::size_t>(index));
    // If a name occurs at 0 and 2, index 2 returns the parameter at 0, so a value set through
    // either index applies to both. Nameless parameters stand for themselves.
    return param.Name.isEmpty() ? param : *FindParam(param.Name);
}

TKarteiParam& TKarteiParams::CreateParam(TFieldType dataType, const QString& name) {
    TKarteiParam& param = params_.emplace_back();
    param.Name = name;
    param.ClearAndSetDataType(dataType);
    return param;
}

TKarteiParam* TKarteiParams::FindParam(const QString& name) {
    return const_cast<TKarteiParam*>(std::as_const(*this).FindParam(name));
}

const TKarteiParam* TKarteiParams::FindParam(const QString& name) const {
    for (const TKarteiParam& param : params_) {
        if (param.Name.compare(name, Qt::CaseInsensitive) == 0) return &param;
    }
    return nullptr;
}

TKarteiParam& TKarteiParams::ParamByName(const QString& name) {
    return const_cast<TKarteiParam&>(std::as_const(*this).ParamByName(name));
}

const TKarteiParam& TKarteiParams::ParamByName(const QString& name) const {
    if (const TKarteiParam* const param = FindParam(name)) return *param;
    Raise(QString("Parameter '%1' nicht gefunden").arg(name));
}

QVariant TKarteiParams::GetParamValue(const QString& names) const {
    return GetNamedValues(names, [&](const QString& name) { return ParamByName(name).Value(); });
}

void TKarteiParams::SetParamValue(const QString& names, const QVariant& value) {
    SetNamedValues(names, value, [&](const QString& name, const QVariant& singleValue) {
        ParamByName(name).SetValue(singleValue);
    });
}

// Skips parameters that were never set. They have no value, and their type may be only a guess.
void TKarteiParams::AssignValues(const TKarteiParams& other) {
    for (TKarteiParam& param : params_) {
        const TKarteiParam* const source = other.FindParam(param.Name);
        // A Null that was set explicitly has Bound and is copied. The assignment also takes over
        // the type and the other list's spelling of the name.
        if (source && (source->Bound || !source->IsNull())) param = *source;
    }
}

bool TKarteiParams::IsEqual(const TKarteiParams& other) const {
    return std::ranges::equal(params_, other.params_, [](const auto& a, const auto& b) {
        return a.Name == b.Name && a.DataType() == b.DataType() && a.Bound == b.Bound &&
               a.Value().typeId() == b.Value().typeId() && a.Value() == b.Value();
    });
}

TKarteiParamRecord TKarteiParams::Pack(int count) const {
    TKarteiParamRecord record;
    TKarteiExprToken token;
    for (int i = 0; i < std::min({count, Count(), MaxCount}); ++i) {
        const TKarteiParam& param = (*this)[i];
        param.ToToken(token);
        record.Add(ToAnsi(param.Name), token);
    }
    return record;
}

void TKarteiParams::Unpack(const TKarteiParamRecord& record) {
    // Filled separately and moved at the end, so that an exception leaves the present list intact.
    TKarteiParams params;
    TKarteiExprToken token;
    for (std::size_t i = 0; i < record.Fields.size(); ++i) {
        const TKarteiFieldDef field(record.Fields[i]);
        TKarteiParam& param = params.CreateParam(field.DataType(), field.Name);
        record.Get(i, token);
        // The parameter keeps its type but stays Null and not Bound, so AssignValues() would skip
        // it as a source.
        if (token.IsNull || field.DataType() == ftUnknown) continue;
        param.SetData({token.Value.Data(), token.DataSize()});
    }
    *this = std::move(params);
}

void TKarteiParams::AdoptTypesAndAddMissing(const TKarteiParamRecord& record) {
    for (int i = 0; i < std::min<int>(std::ssize(record.Fields), MaxCount); ++i) {
        const TKarteiFieldDef field(record.Fields[static_cast<std::size_t>(i)]);
        // The index grows by one per pass, so one new parameter is enough: with two parameters and
        // four fields, passes 2 and 3 each append one. If its name exists already, the access by
        // index below reaches the first parameter of that name.
        if (i == Count()) CreateParam(ftUnknown, field.Name);
        (*this)[i].AdoptTypeIfLossless(field.DataType());
    }
}
