// A line of an imported file, split into fields, and the functions that reject it:
//
//     const QString reason = CatchRejection("Verein wurde nicht importiert", [&] {
//         if (line.Int(2) < 1) Reject("Club-Nr. fehlt");
//         …
//     });
//     if (!reason.isEmpty()) protokoll.WriteErrorLine(line.Raw(), reason);
#pragma once

#include "base/Errors.h"
#include "tables/dataset/FieldText.h"

#include <QBitArray>
#include <QHash>
#include <QStringList>

#include <functional>
#include <memory>
#include <set>

// How a line is split into fields. The defaults fit the lines that XML readers write.
struct TCSVFormat {
    QChar Delimiter = ';';
    QChar Quote = '"';
    // Whether this program has exported the file. An empty field then clears the stored value.
    bool IsOwnExport = false;
    // Marks the columns that have a caption. The import reads only these, or all if this is empty.
    QBitArray Columns = {};
    // If set, collects the fields that can't be read. The key is the line as it is in the file.
    std::shared_ptr<QHash<QString, std::set<int>>> UnreadableFields = {};

    static TCSVFormat Configured(); // the program's own files, with the user's delimiters
    void CollectCaptionedColumns(const QString& headLine);
};

// The last line of a record that has several lines.
constexpr auto EndOfRecord = "//***";

// Fields count from 1 and are trimmed. Fields beyond the end of the line are empty.
class TImportLine {
public:
    explicit TImportLine(const QString& raw, const TCSVFormat& format = {});
    // Creates a line from separated fields. `raw` is the line's text for protocols.
    static TImportLine FromFields(const QString& raw, const QStringList& fields);

    const QString& Raw() const { return raw_; }
    bool IsFromOwnExport() const { return format_.IsOwnExport; }
    int Count() const { return static_cast<int>(fields_.size()); }
    bool IsEmpty() const { return fields_.join(QString()).isEmpty(); }

    // Returns whether the line gives this field a value. If not, the import must keep the stored
    // one.
    bool OverwritesField(int field) const;
    QString Text(int field) const { return fields_.value(field - 1); }
    int Int(int field) const { return WholeNumber(field).value_or(-1); }
    bool IsYes(int field) const { return YesOrNo(field).value_or(false); }
    // These return std::nullopt if the field is empty or can't be read. An unreadable amount from
    // XML is 0.
    std::optional<int> WholeNumber(int field) const;
    std::optional<double> Amount(int field) const;
    std::optional<bool> YesOrNo(int field) const; // "X", "ja", "nein", "-" …
    std::optional<bool> Maennlich(int field) const;
    // Like OverwritesField(), but false if the number can't be read.
    bool IsNumberStated(int field) const { return IsValueStated(field, WholeNumber(field)); }
    bool IsAmountStated(int field) const { return IsValueStated(field, Amount(field)); }
    QStringList Texts(int first, int count) const;

    QString JoinedFields() const; // in the default TCSVFormat
    // Returns a copy in which the fields that equal those of `former` are empty. Use it only if the
    // import ignores empty fields.
    TImportLine ChangesSince(const TImportLine& former) const;

private:
    bool IsValueStated(int field, const auto& value) const {
        return OverwritesField(field) && (value || Text(field).isEmpty());
    }
    template <class T>
    std::optional<T> NoteIfUnreadable(int field, std::optional<T> value) const;

    QString raw_;
    TCSVFormat format_;
    QStringList fields_;
};

double ParseXMLAmount(QString text); // accepts "." and ","; 0 if it isn't a number

// Joins fields to a line in the default TCSVFormat.
QString JoinFields(const QStringList& fields);

// A line or record was rejected. what() is the reason, in German and not translated.
class ERejected : public EError {
public:
    using EError::EError;
};
[[noreturn]] void Reject(const QString& reason);

// Runs `work`. Returns an empty text if it succeeds, otherwise the reason passed to Reject(). After
// other exceptions returns `fallbackReason`, which `work` may change. Doesn't cancel pending edits.
QString CatchRejection(const QString& fallbackReason, const std::function<void()>& work);

struct TImportCounts {
    int Inserts = 0;
    int Updates = 0; // changed or only found
    int Fehler = 0;
};

class IImportProtokoll {
public:
    // `reason` is German and gets translated.
    virtual void WriteErrorLine(const QString& line, const QString& reason) = 0;
    // Logs a deleted record. `kind` is a German word such as "Vereine".
    virtual void LogDeletion(const QString& kind, const QString& name) = 0;
    virtual void LogRenaming(const QString& kind, const QString& from, const QString& to) = 0;
    // Logs what happened to an item, in German, such as "zu lang, gekuerzt".
    virtual void LogChange(const QString& kind, const char* what, const QString& item) = 0;

protected:
    ~IImportProtokoll() = default;
};
