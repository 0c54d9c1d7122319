#include "shell/QVWKNeu.h"

#include "base/Abort.h"
#include "data/competition/DatenVerz.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "engine/support/Locales.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/tabledb/DBEngine.h"
#include "framework/tabledb/DBTables.h"
#include "platform/Files.h"
#include "tables/engine/KarteiSession.h"

TQVWKNeuForm::TQVWKNeuForm(QWidget* owner) : TOLWKNeuBearbeitenBaseForm(owner, "QVWKNeuForm") {
    setWindowTitle("Neuen Wettkampf anlegen");
    fld_WKBez->OnChange = [this] { ProposeOrdner(); };
}

void TQVWKNeuForm::InitForm() {
    HelpContext = 1090;
}

void TQVWKNeuForm::InitData() {
    fld_aktDatenVerz->setText(ForPeople(AppCfg().aktDatenVerz));
    TQVWKDaten wk;
    wk.Bez = MLText("Neuer Wettkampf");
    wk.NullZeit = Zeit::Keine;
    ShowValues(wk);
}

// The folder follows the name until the user gives it one of its own.
void TQVWKNeuForm::ProposeOrdner() {
    if (fld_aktWKVerz->text() != proposed_) return;
    proposed_ = StripNameChars30(fld_WKBez->text());
    fld_aktWKVerz->setText(proposed_);
}

void TQVWKNeuForm::ValidateData() {
    const QString ordner = StripNameChars30(fld_aktWKVerz->text());
    fld_aktWKVerz->setText(ordner);
    CheckEingabe(fld_aktWKVerz);
    CheckValues();
    // Logs of competitions in the network lie in folders that end so.
    if (ordner.endsWith("_R")) {
        SetFehler(fld_aktWKVerz, "Dieser Name ist nicht erlaubt fuer Wettkampf-Ordner");
    }
    CheckFehler();

    neuWKVerz = WithSlash(AppCfg().aktDatenVerz) + ordner;
    AskForNetwork(neuWKVerz);
    if (QFileInfo::exists(FindPath(neuWKVerz)) &&
        !FrageJaNein(this, FormCaption, "Wettkampfordner existiert bereits.\\\\nUeberschreiben?")) {
        Abort();
    }
}

void TQVWKNeuForm::SaveData() {
    const bool isNew = !QFileInfo::exists(FindPath(neuWKVerz));
    if (!isNew) ClearVerz();
    try {
        CreateWK();
    } catch (...) {
        GetDefaultSession().DropConnections();
        if (isNew) DeleteVerz(neuWKVerz);
        throw;
    }
    RememberVerz(WettkampfVerz, AppCfg().aktDatenVerz, neuWKVerz);
}

void TQVWKNeuForm::ClearVerz() {
    if (IsVerzInUse(neuWKVerz)) ShowFehlerAbort(this, NeedsExclusiveText);
    DeleteTables(neuWKVerz);
}

void TQVWKNeuForm::CreateWK() {
    DBLocaleId = kartei::SystemLocaleID();
    CreateNeuenWK(neuWKVerz);
    TQVWKDaten wk;
    wk.Create(neuWKVerz);
    TakeValues(wk);
    wk.WriteWKCfg(HelpContext);
    TKarteiTable katTypDB = wk.CreateWKTable(KatTyp::Table);
    OpenTable(katTypDB);
    InitKatTypDB(katTypDB);
}
