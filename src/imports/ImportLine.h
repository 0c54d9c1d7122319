// One line of an import as its fields, and how rules refuse it.
//
//     const QString reason = TryImport("Verein wurde nicht importiert", [&] {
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

// By default that of the lines which XML readers write.
struct TCSVFormat {
    QChar Delimiter = ';';
    QChar Quote = '"';
    // In the program's own files an empty field says that there is nothing. In XML it says nothing.
    bool IsOwnExport = false;
    // Those of them that have a caption, from the first field on; empty: all that a line has.
    QBitArray Columns = {};
    // Collects what can't be read: of each line its fields. For a run that names them.
    std::shared_ptr<QHash<QString, std::set<int>>> UnreadableFields = {};

    static TCSVFormat Configured(); // the program's own files, as the user has chosen
    void ParseColumns(const QString& headLine);
};

// Ends a record of several lines.
constexpr auto EndOfRecord = "//***";

// Fields count from 1 and are trimmed. Those that the line lacks are empty.
class TImportLine {
public:
    explicit TImportLine(const QString& raw, const TCSVFormat& format = {});
    // For a format of its own: what protocols show, and its fields as an XML reader would have
    // them.
    static TImportLine FromFields(const QString& raw, const QStringList& fields);

    const QString& Raw() const { return raw_; }
    bool IsFromOwnExport() const { return format_.IsOwnExport; } // of the program's own files
    int Count() const { return static_cast<int>(fields_.size()); }
    bool IsEmpty() const { return fields_.join(QString()).isEmpty(); }

    // Whether the line says anything about it. What it doesn't say stays as it is: a file that ends
    // after the names takes nobody's card away.
    bool IsStated(int field) const;
    QString Text(int field) const { return fields_.value(field - 1); }
    int Int(int field) const { return WholeNumber(field).value_or(-1); }
    bool IsYes(int field) const { return YesOrNo(field).value_or(false); }
    // None: it is empty, or can't be read.
    std::optional<int> WholeNumber(int field) const;
    std::optional<double> Amount(int field) const;
    std::optional<bool> YesOrNo(int field) const; // "X" for yes, or what people write instead
    std::optional<bool> Maennlich(int field) const;
    // As States, but not for a number that can't be read.
    bool IsNumberStated(int field) const { return IsValueStated(field, WholeNumber(field)); }
    bool IsAmountStated(int field) const { return IsValueStated(field, Amount(field)); }
    QStringList Texts(int first, int count) const;

    QString JoinedFields() const; // in the default format
    // With the fields empty that say the same as in the former line. For lines whose empty fields
    // say nothing.
    TImportLine ChangesSince(const TImportLine& former) const;

private:
    bool IsValueStated(int field, const auto& value) const {
        return IsStated(field) && (value || Text(field).isEmpty());
    }
    template <class T>
    std::optional<T> CheckReadable(int field, std::optional<T> value) const;

    QString raw_;
    TCSVFormat format_;
    QStringList fields_;
};

double ParseXMLAmount(QString text); // as XML has it, with either decimal sign; 0 when it is none

// A line whose fields are these, in the default format.
QString JoinFields(const QStringList& fields);

// what() is the reason, in the native language.
class ERejected : public EError {
public:
    using EError::EError;
};
[[noreturn]] void Reject(const QString& reason);

// Empty when the work was done. Else the reason that it gave to Reject, or for any other failure
// the one given here, which the work may change as it goes. Edits it has begun are still pending.
QString TryImport(const QString& reason, const std::function<void()>& work);

// What became of the records of one table.
struct TImportCounts {
    int Inserts = 0;
    int Updates = 0; // changed, or only found
    int Fehler = 0;
};

// Where rules tell what they refused or did.
class IImportProtokoll {
public:
    virtual void WriteErrorLine(const QString& line, const QString& reason) = 0; // translates
    // What it has cost, of which kind ("Vereine", native) and by its name. At the end the protocol
    // has a list of each kind, with its sum.
    virtual void LogLoss(const QString& kind, const QString& name) = 0;
    virtual void LogRenaming(const QString& kind, const QString& from, const QString& to) = 0;
    // The same for anything else that people look for: what is native.
    virtual void LogChange(const QString& kind, const char* what, const QString& item) = 0;

protected:
    ~IImportProtokoll() = default;
};
