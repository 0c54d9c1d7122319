// Imports courses from the program's CSV layout "QV0015". A course has a line for itself, one for
// its classes and one for each part. The line "//***" ends the course.
#pragma once

#include "courses/import/BahnImport.h"

class TBahnImportCSV : public TBahnImport {
public:
    using TBahnImport::TBahnImport;

    static constexpr int HeaderLines = 3; // skipped by the caller

    QList<TRecord> ParseRecords(const QStringList& lines, const TCSVFormat& format) const override;
    void CheckRecord(const TImportLine& first) override;
    void ImportRecord(const TRecord& record) override;

private:
    TRecord WithStoredVarianteNumbers(TRecord record);
    // Leaves the course as BahnenDB's current record, for the import of its parts.
    void ImportBahn(const TImportLine& line);
    bool LocateBahnOrReject(const TImportLine& line); // false if the course is new
    int ComputeTargetBahnNr(const TImportLine& line, bool isNew);
    // Rejects the line if another course has the number or the line's name.
    void RejectIfNrOrBezTaken(const TImportLine& line, int bahnNr, bool isNew);
    void WriteBahn(const TImportLine& line, int bahnNr, bool isNew);
    void ImportKatBahn(const TImportLine& line);
    bool AssignBahnToKat(const QString& katAndLeg, bool isOwnExport);
    void ImportBahnTeil(const TImportLine& line, int fileBahnNr);
};
