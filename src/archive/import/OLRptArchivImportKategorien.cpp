#include "archive/import/OLRptArchivImportKategorien.h"

#include "data/schema/ArchivTables.h"
#include "data/schema/FieldNames.h"
#include "framework/tabledb/DBFieldTexts.h"
#include "imports/XMLIOFClass.h"

using TRun = TOLRptArchivImportKategorienForm;

namespace {
enum TKatFeld { fStartgeld = 5, fDoResult, fSex, fAlterVon, fAlterBis, fStartgeld2, fKatTyp };
}

TRun::TOLRptArchivImportKategorienForm(QWidget* owner)
    : TArchivReport(owner, "OLRptArchivImportKategorienForm",
                    {"Kategorien in das Archiv importieren", 8110001, 8110},
                    {ArKat::Table, ArKatTyp::Table, ArTeiln::Table, InitArKatRec, fKatTyp}) {}

std::unique_ptr<TXMLImport> TRun::CreateXMLImport() {
    return std::make_unique<TXMLImportIOFClass>(XMLFolder());
}

void TRun::SetKatFields(const TImportLine& line) {
    const bool isMixed = line.Text(fSex).toUpper() == "B"; // as the list of classes exports it
    KatDB.FieldByName(ArKat::Maennlich).SetValue(isMixed ? QVariant() : !line.IsF(fSex));
    KatDB.FieldByName(ArKat::KatDoResult).SetValue(line.IsX(fDoResult));
    for (const auto& [name, field] :
         {std::pair(ArKat::Startgeld, fStartgeld), {ArKat::Startgeld2, fStartgeld2}}) {
        if (IsStated(line, field)) SetCurrencyFieldFromText(KatDB, name, line.Text(field), true);
    }
    for (const auto& [name, field] :
         {std::pair(ArKat::AlterVon, fAlterVon), {ArKat::AlterBis, fAlterBis}}) {
        if (IsStated(line, field)) SetIntFeldFromStr(KatDB, name, line.Text(field));
    }
}
