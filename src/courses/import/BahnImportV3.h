// Courses from IOF XML 3.0, in the lines of XMLCondes.h. A family is a course in simple mode, and
// each of its courses one variant.
//
//     ;number;name;family;km;climb;start;finish;31;32 …
//     ##ci01##;family;class number;class name;leg;leg …
//     ##ci10##;control;replacement
#pragma once

#include "courses/import/BahnImport.h"

constexpr auto KatBahnMark = "##ci01##";
constexpr auto PosReservMark = "##ci10##";

class TBahnImportV3 : public TBahnImport {
public:
    using TBahnImport::TBahnImport;

    void CheckRecord(const TImportLine& first) override;
    void CollectVarianten(const TRecord& record) override;
    void ImportRecord(const TRecord& record) override;

private:
    void ImportV3Bahn(const TImportLine& line);
    void ImportV3KatBahn(const TImportLine& line);
    void ImportV3PosReserv(const TImportLine& line);
    bool LocateFamily(const QString& family); // false: it is a new one
    // Of the course that the table stands on
    bool BelongsToOtherFamily(const QString& family) const;
    bool IsBahnReadOnly() const;
    void ImportFamily(const TImportLine& line);
    static TVariante ParseVariante(const TImportLine& line);
    QList<int> EnsureVarianten(const QList<TVariante>& varianten);
    void ImportVariante(const TImportLine& line);

    // By the whole names of families, in upper case; tables cut long ones.
    QHash<int, QString> families_;               // of the courses that have come so far
    QHash<QString, QList<TVariante>> varianten_; // of the file
    QHash<QString, QList<int>> tbNrs_; // that these have here; see TVarianten::FindStoredNumbers
};
