#include "imports/ImportLine.h"

#include "base/Abort.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "imports/CellNumbers.h"

// If no text delimiter is set, exports still use double quotes for texts that contain the field
// delimiter.
TCSVFormat TCSVFormat::Configured() {
    const QString quote = GetCSVStringDelimiter();
    return {GetCSVDelimiter(), quote.isEmpty() ? QChar('"') : quote[0], true};
}

// If the header has only one text, this is the file's label, and Columns stays empty.
void TCSVFormat::CollectCaptionedColumns(const QString& headLine) {
    const TImportLine head(headLine, {Delimiter, Quote});
    Columns = QBitArray(head.Count());
    for (int field = 1; field <= head.Count(); ++field) {
        Columns.setBit(field - 1, !head.Text(field).isEmpty());
    }
    Columns.truncate(Columns.count(true) > 1 ? Columns.size() : 0);
    while (!Columns.isEmpty() && !Columns.testBit(Columns.size() - 1)) {
        Columns.truncate(Columns.size() - 1);
    }
}

TImportLine::TImportLine(const QString& raw, const TCSVFormat& format)
    : raw_(raw), format_(format) {
    for (int position = 0; position < raw.size();) {
        fields_ += GetCSVFieldTrim(raw, position, format.Delimiter, format.Quote);
    }
}

TImportLine TImportLine::FromFields(const QString& raw, const QStringList& fields) {
    TImportLine line{QString()};
    line.raw_ = raw;
    line.fields_ = fields;
    return line;
}

bool TImportLine::OverwritesField(int field) const {
    if (!format_.IsOwnExport) return !Text(field).isEmpty();
    const QBitArray& columns = format_.Columns;
    const bool hasColumn =
        columns.isEmpty() || (field <= columns.size() && columns.testBit(field - 1));
    return hasColumn && field <= Count();
}

template <class T>
std::optional<T> TImportLine::NoteIfUnreadable(int field, std::optional<T> value) const {
    if (!value && format_.UnreadableFields && !Text(field).isEmpty())
        (*format_.UnreadableFields)[raw_].insert(field);
    return value;
}

std::optional<int> TImportLine::WholeNumber(int field) const {
    return NoteIfUnreadable(field, ParseWholeNumber(Text(field)));
}

std::optional<double> TImportLine::Amount(int field) const {
    const QString text = Text(field);
    if (IsFromOwnExport()) return NoteIfUnreadable(field, ParseAmount(text));
    return text.isEmpty() ? std::nullopt : std::optional(ParseXMLAmount(text));
}

std::optional<bool> TImportLine::YesOrNo(int field) const {
    static const QStringList yes{"X", "J", "JA", "Y", "YES"}, no{"0", "-", "N", "NEIN", "NO"};
    const QString text = Text(field).toUpper();
    if (yes.contains(text) || (IsFromOwnExport() && text == "1"))
        return true; // "1" means yes only in this program's files; in XML it may be an amount
    return NoteIfUnreadable(field, no.contains(text) ? std::optional(false) : std::nullopt);
}

// "B" is a class for both sexes.
std::optional<bool> TImportLine::Maennlich(int field) const {
    const QString first = Text(field).left(1).toUpper();
    if (first == "M" || first == "B") return first == "M" ? std::optional(true) : std::nullopt;
    return NoteIfUnreadable(field,
                            first == "F" || first == "W" ? std::optional(false) : std::nullopt);
}

QStringList TImportLine::Texts(int first, int count) const {
    QStringList texts;
    for (int field = first; field < first + count; ++field) texts += Text(field);
    return texts;
}

QString TImportLine::JoinedFields() const {
    return JoinFields(fields_);
}

TImportLine TImportLine::ChangesSince(const TImportLine& former) const {
    TImportLine news = *this;
    for (int field = 1; field <= Count(); ++field) {
        if (Text(field) == former.Text(field)) news.fields_[field - 1].clear();
    }
    return news;
}

double ParseXMLAmount(QString text) {
    return text.replace(',', '.').toDouble();
}

QString JoinFields(const QStringList& fields) {
    QStringList columns;
    for (QString field : fields) {
        const bool isQuoted = field.contains(';') || field.contains('"');
        columns += isQuoted ? '"' + field.replace('"', "\"\"") + '"' : field;
    }
    return columns.join(';');
}

void Reject(const QString& reason) {
    throw ERejected(reason.toStdString());
}

QString CatchRejection(const QString& fallbackReason, const std::function<void()>& work) {
    try {
        work();
        return {};
    } catch (const ERejected& rejected) {
        return rejected.what();
    } catch (const EAbort&) {
        return fallbackReason;
    } catch (const EError&) {
        return fallbackReason;
    }
}
