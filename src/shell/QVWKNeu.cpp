#include "shell/QVWKNeu.h"

#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/config/QVAppCfg.h"
#include "framework/tabledb/DBTables.h"
#include "platform/files/Files.h"

TQVWKNeuForm::TQVWKNeuForm(QWidget* owner)
    : TOLWKNeuBearbeitenBaseForm(owner, "QVWKNeuForm"),
      neuVerz_(*this, WettkampfKind, *fld_aktWKVerz) {
    setWindowTitle("Neuen Wettkampf anlegen");
    fld_WKBez->OnChange = [this] { neuVerz_.ProposeName(fld_WKBez->text()); };
}

void TQVWKNeuForm::InitForm() {
    HelpContext = 1090;
}

void TQVWKNeuForm::InitData() {
    fld_aktDatenVerz->setText(ToSystemPath(AppCfg().aktDatenVerz));
    TQVWKDaten wk;
    wk.Bez = MLText("Neuer Wettkampf");
    ShowValues(wk);
}

void TQVWKNeuForm::ValidateData() {
    neuVerz_.CheckAndConfirmOverwrite([this] { CheckValues(); });
}

void TQVWKNeuForm::SaveData() {
    neuVerz_.Create([this](const QString& verz) { CreateWK(verz); });
}

void TQVWKNeuForm::CreateWK(const QString& verz) {
    CreateNeuenWK(verz);
    TQVWKDaten wk;
    wk.Create(verz);
    ApplyValuesTo(wk);
    wk.WriteWKCfg(HelpContext);
    TKarteiTable katTypDB = wk.CreateWKTable(KatTyp::Table);
    OpenTable(katTypDB);
    InitKatTypDB(katTypDB);
}
