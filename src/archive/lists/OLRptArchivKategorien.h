// The list "Archiv - Kategorien": the archive's classes with their fees and ages.
#pragma once

#include "archive/lists/ArchivList.h"

class TOLRptArchivKategorienForm : public TArchivList<TListForm> {
public:
    explicit TOLRptArchivKategorienForm(QWidget* owner);

    QString GetCSVHeader() override;
    QString GetCSVRecord(int katNr) override;

protected:
    TOLRptArchivKategorienForm(QWidget* owner, const char* name, const TListInfo& info);

    TKarteiTable& KatDB = AddTable(ArKat::Table);

private:
    TKarteiTable& KatTypDB = AddTable(ArKatTyp::Table);
};
