// The warnings that the runs of both imports write.
#pragma once

#include "courses/import/BahnFindings.h"
#include "courses/rules/PrintedMaps.h"
#include "imports/OLRptImportBase.h"

class TBahnImportRunForm : public TOLRptImportBaseForm {
protected:
    using TOLRptImportBaseForm::TOLRptImportBaseForm;

    void InitImport() override;
    void AfterXMLImport() override;
    void WriteWarningsHeader();            // their title, and what of the file was left out
    void WriteFindings(bool withStartNrs); // and the request to check them
    // How many of what the label says there are, and below it all the runners; nothing without any.
    void WriteLaeufer(const QString& label, int count, const TLaeuferByKombi& runners);
    void WriteBold(const QString& text); // native
    void WriteWarningIfChipsRead(); // at the end: the cards that were read have to be checked again

    std::optional<TVerteilungFindings> Findings; // none after a file that was refused

private:
    int dayCount_ = 0; // of the file
    QStringList postenWithoutNumber_;
    TKarteiTable& ChipDB = Tables.Add(Chip::Table, tuRead);
};
