#include "data/dialogs/OLWKAuswaehlen.h"

#include "base/Abort.h"
#include "data/competition/WKFolders.h"
#include "framework/controls/forms/ZNMessageDlg.h"

TOLWKAuswaehlenForm::TOLWKAuswaehlenForm(QWidget* owner, const char* name, const TDatenVerzArt& art)
    : TOLWKAuswLoeBaseForm(owner, name, art) {
    tvWKListe->OnCellDblClick = [this](const TGridHit&) { btn_OK->Click(); };
}

void TOLWKAuswaehlenForm::ValidateData() {
    NeuWKVerz = CheckNeuWKVerz();
    const TWKInhalt inhalt = LookAtWKFolder(NeuWKVerz, Art.WKApp, true);
    if (inhalt != wiOwn && inhalt != wiUnreadable) Abort();
    try {
        OpenWKDaten(NeuWKVerz);
    } catch (...) {
        ShowFehlerAbort(this, Art.NotSelectedText);
    }
}

void TOLWKAuswaehlenForm::SaveData() {
    RememberVerz(Art, NeuaktDatenVerz, NeuWKVerz);
}
