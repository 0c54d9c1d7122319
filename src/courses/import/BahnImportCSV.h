// Courses in the program's own layout "QV0015" (lists/BahnExport.h), without its header. A record
// is the line of a course, one with its classes, one for each part, and EndOfRecord.
#pragma once

#include "courses/import/BahnImport.h"

class TBahnImportCSV : public TBahnImport {
public:
    using TBahnImport::TBahnImport;

    static constexpr int HeaderLines = 3;

    QList<TRecord> ParseRecords(const QStringList& lines, const TCSVFormat& format) const override;
    void CheckRecord(const TImportLine& first) override;
    void ImportRecord(const TRecord& record) override;

private:
    struct TTargetBahn {
        int BahnNr;
        bool IsNew;
    };
    TRecord WithStoredVarianteNumbers(TRecord record);
    // The table stands on the course from its line to its last part.
    void ImportBahn(const TImportLine& line);
    bool LocateBahnOfLine(const TImportLine& line); // false: it is a new one
    TTargetBahn
    ComputeTargetBahn(const TImportLine& line); // rejects a number or a name that is taken
    void WriteBahn(const TImportLine& line, int bahnNr, bool isNew);
    void ImportKatBahn(const TImportLine& line);
    bool AssignBahnToKat(const QString& entry, bool isOwn);
    void ImportBahnTeil(const TImportLine& line, int fileBahnNr);
};
