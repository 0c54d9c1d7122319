#include "archive/import/OLRptArchivImportKategorien.h"

#include "data/export/ArchivExport.h"
#include "data/schema/ArchivTables.h"
#include "data/schema/FieldNames.h"
#include "framework/config/QVAppCfg.h"
#include "imports/StatedFields.h"
#include "imports/XMLIOFClass.h"

namespace {
enum TKatFeld { fStartgeld = 5, fDoResult, fSex, fAlterVon, fAlterBis, fStartgeld2, fKatTyp };
}

TOLRptArchivImportKategorienForm::TOLRptArchivImportKategorienForm(QWidget* owner)
    : TArchivReport(owner, "OLRptArchivImportKategorienForm",
                    {"Kategorien in das Archiv importieren", 8110001, 8110},
                    {ArKat::Table, ArKatTyp::Table, ArTeiln::Table, InitArKatRec, fKatTyp}) {}

QString TOLRptArchivImportKategorienForm::GetExportCSVColumns() const {
    return LoadExportCSVLabelArKat();
}

std::unique_ptr<TXMLImport> TOLRptArchivImportKategorienForm::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFClass>(XMLTempFileFolder());
}

void TOLRptArchivImportKategorienForm::SetKatFields(const TImportLine& line) {
    const TStatedFields stated(KatDB, line);
    stated.WriteMaennlich(ArKat::Maennlich, fSex);
    const bool isNew = KatDB.State() == dsInsert;
    const QString sex = line.Text(fSex).toUpper();
    // Null means both sexes.
    if (sex == "B" || (isNew && sex.isEmpty())) KatDB.FieldByName(ArKat::Maennlich).Clear();
    stated.WriteYesOrNo(ArKat::KatDoResult, fDoResult);
    stated.WriteAmount(ArKat::Startgeld, fStartgeld);
    stated.WriteAmount(ArKat::Startgeld2, fStartgeld2);
    stated.WriteNumber(ArKat::AlterVon, fAlterVon);
    stated.WriteNumber(ArKat::AlterBis, fAlterBis);
}
