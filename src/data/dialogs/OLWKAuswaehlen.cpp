#include "data/dialogs/OLWKAuswaehlen.h"

#include "base/Abort.h"
#include "data/competition/WKFolders.h"
#include "framework/controls/forms/ZNMessageDlg.h"

TOLWKAuswaehlenForm::TOLWKAuswaehlenForm(QWidget* owner, const char* name, const TDataKind& art)
    : TOLWKAuswLoeBaseForm(owner, name, art) {
    tvWKListe->OnCellDblClick = [this](const TGridHit&) { btn_OK->Click(); };
}

void TOLWKAuswaehlenForm::ValidateData() {
    NeuWKVerz = SelectedWKVerzOrAbort();
    const TWKContent inhalt = TidyAndInspectWKFolder(NeuWKVerz, Kind.WKApp, true);
    if (inhalt != wiThisApp && inhalt != wiUnreadable) Abort();
    try {
        OpenWKDaten(NeuWKVerz);
    } catch (...) {
        ShowFehlerAbort(this, Kind.NotSelectedText);
    }
}

void TOLWKAuswaehlenForm::SaveData() {
    SaveLastVerz(Kind, NeuaktDatenVerz, NeuWKVerz);
}
