#include "archive/manage/OLArchivNeu.h"

#include "data/competition/ArchivDaten.h"
#include "data/schema/ArchivTables.h"
#include "data/schema/FieldNames.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/AddControls.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"

namespace {

constexpr int BezLength = 60; // of the field in the settings table
constexpr int EditWidth = 360;
constexpr int DateWidth = 120;

} // namespace

TOLArchivNeuForm::TOLArchivNeuForm(QWidget* owner) : TBaseDlgForm(owner, "OLArchivNeuForm") {
    setWindowTitle("Neues Archiv anlegen");
    QFormLayout* fields = AddFormRows();
    fld_aktArchivDatenVerz =
        AddRow<TZNTextEdit>(fields, "fld_aktArchivDatenVerz", "Stamm-Ordner", EditWidth);
    fld_aktArchivDatenVerz->setReadOnly(true);
    fld_aktArchivVerz =
        AddRow<TZNTextEdit>(fields, "fld_aktArchivVerz", "Archiv-Ordner", EditWidth);
    fld_WKBez = AddRow<TZNTextEdit>(fields, "fld_WKBez", "Bezeichnung", EditWidth);
    fld_WKBez->MaxLength = BezLength;
    fld_nzDatum = AddRow<TZNDateEdit>(fields, "fld_nzDatum", "Datum", DateWidth);
    fld_nzDatum->setMaximumWidth(DateWidth);

    neuVerz_.emplace(*this, ArchivKind, *fld_aktArchivVerz);
    fld_WKBez->OnChange = [this] { neuVerz_->ProposeName(fld_WKBez->text()); };
}

void TOLArchivNeuForm::InitForm() {
    HelpContext = 8050;
}

void TOLArchivNeuForm::InitData() {
    fld_aktArchivDatenVerz->setText(ToSystemPath(AppCfg().aktArchivDatenVerz));
    fld_WKBez->setText(MLText("Neues Archiv"));
    fld_nzDatum->SetDate(QDate::currentDate());
}

void TOLArchivNeuForm::AfterShow() {
    TBaseDlgForm::AfterShow();
    fld_aktArchivDatenVerz->ShowTextRight();
    fld_aktArchivVerz->ShowTextRight();
    fld_WKBez->setFocus();
}

void TOLArchivNeuForm::ValidateData() {
    neuVerz_->CheckAndConfirmOverwrite([this] {
        CheckEingabe(fld_WKBez);
        CheckEingabe(fld_nzDatum);
        if (!fld_nzDatum->IsNull() && !fld_nzDatum->IsValid()) {
            SetFehler(fld_nzDatum, "Datum fehlerhaft");
        }
    });
}

void TOLArchivNeuForm::SaveData() {
    neuVerz_->Create([this](const QString& verz) { CreateArchiv(verz); });
}

void TOLArchivNeuForm::CreateArchiv(const QString& verz) {
    CreateNeuesArchiv(verz);
    TArchivDaten archiv;
    archiv.Create(verz);
    archiv.Bez = fld_WKBez->text();
    archiv.NzDatum = fld_nzDatum->Date().startOfDay();
    archiv.WriteWKCfg(HelpContext);
    TKarteiTable katTypDB = archiv.CreateWKTable(ArKatTyp::Table);
    OpenTable(katTypDB);
    InitKatTypDB(katTypDB);
}
