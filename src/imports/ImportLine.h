// One line of an import as its fields, and how rules refuse it.
//
//     const QString reason = TryImport("Verein wurde nicht importiert", [&] {
//         if (line.Int(2) < 1) Reject("Club-Nr. fehlt");
//         …
//     });
//     if (!reason.isEmpty()) protokoll.WriteErrorLine(line.Raw(), reason);
#pragma once

#include "base/Errors.h"

#include <QStringList>

#include <functional>

class TField;

// By default that of the lines which XML readers write.
struct TCSVFormat {
    QChar Delimiter = ';';
    QChar Quote = '"';

    static TCSVFormat Configured(); // what the user has chosen
};

// Ends a record of several lines.
constexpr auto EndOfRecord = "//***";

// Fields count from 1 and are trimmed. Those that the line lacks are empty.
class TImportLine {
public:
    explicit TImportLine(const QString& raw, const TCSVFormat& format = {});

    const QString& Raw() const { return raw_; }
    int Count() const { return static_cast<int>(fields_.size()); }

    QString Text(int field) const { return fields_.value(field - 1); }
    int Int(int field) const;  // -1 when it is empty or no number
    bool IsX(int field) const; // the mark for "yes", in either case
    bool IsF(int field) const; // the mark for "female", in either case
    QStringList Texts(int first, int count) const;

private:
    QString raw_;
    QStringList fields_;
};

// Cut to the field and in the code page: else a record would never equal its own line.
QString AsStored(const TField& field, const QString& text);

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

protected:
    ~IImportProtokoll() = default;
};
