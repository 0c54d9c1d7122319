// Base of the imports of courses and of their distribution. Writes the warnings of both imports.
#pragma once

#include "courses/import/BahnFindings.h"
#include "courses/rules/PrintedMaps.h"
#include "imports/OLRptImportBase.h"

class TBahnImportRunForm : public TOLRptImportBaseForm {
protected:
    using TOLRptImportBaseForm::TOLRptImportBaseForm;

    void InitImport() override;
    void AfterXMLImport() override;
    void WriteFileWarnings();                 // also lists what the import has left out
    void WriteFindings(bool withWrongKombis); // also asks the user to check them
    // Writes `count` behind the label, and the runners below. Does nothing if there are no runners.
    void WriteLaeufer(const QString& label, int count, const TLaeuferByKombi& runners);
    void WriteBold(const QString& text); // translates `text`
    void WriteWarningIfChipsRead();      // asks the user to check the read cards again

    std::optional<TVerteilungFindings> Findings; // std::nullopt if the file was rejected

private:
    int dayCount_ = 0; // days in the file
    QStringList postenWithoutNumber_;
    TKarteiTable& ChipDB = Tables.Add(Chip::Table, tuRead);
};
