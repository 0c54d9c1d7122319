// Imports courses from IOF XML 3.0, which XMLCondes.h converts into the lines below. Stores each
// course family as one course in simple mode, with the family's courses as variants.
//
//     ;number;name;family;km;climb;start;finish;31;32 …
//     ##ci01##;family;class number;class name;leg;leg …
//     ##ci10##;control;spare control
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
    bool LocateAndCheckFamily(const QString& family); // false if the family is new
    // The next two functions refer to the current course.
    bool IsBahnOfOtherFamily(const QString& family) const;
    bool IsBahnReadOnly() const;
    void ImportFamily(const TImportLine& line);
    static TVariante ParseVariante(const TImportLine& line);
    QList<int> EnsureVarianten(const QList<TVariante>& varianten);
    void ImportVariante(const TImportLine& line);

    // Names of course families: complete and in upper case. Stored names may be shortened.
    QHash<int, QString> families_;               // courses imported so far, by BahnNr
    QHash<QString, QList<TVariante>> varianten_; // variants in the file, by family
    QHash<QString, QList<int>> tbNrs_; // their stored numbers, see TVarianten::FindStoredTbNrs
};
