#include "data/dialogs/OLWKLoeschen.h"

#include "base/Abort.h"
#include "data/rules/Verluste.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/VerlustFrage.h"
#include "platform/Files.h"

namespace {
constexpr int DeleteImage = 6;
} // namespace

TOLWKLoeschenForm::TOLWKLoeschenForm(QWidget* owner, const char* name, const TDatenVerzArt& art,
                                     const QString& question)
    : TOLWKAuswLoeBaseForm(owner, name, art), question_(question) {
    btn_OK->setText("LoeschenDel");
    btn_OK->SetImage(&ImageModul().imlDlgButtons, DeleteImage);
    btn_Cancel->setText("Schliessen");
}

void TOLWKLoeschenForm::ValidateData() {
    NeuWKVerz = CheckNeuWKVerz();
    const QString question = MLText(question_) + '\n' + tvWKListe->FocusedValue("WKBez").toString();
    const QString verluste = VerzVerluste(NeuWKVerz, Art.IsArchiv()).Text();
    if (!FrageNein(this, FormCaption, VerlustText(question, verluste))) Abort();
}

void TOLWKLoeschenForm::SaveData() {
    const auto showRest = qScopeGuard([this] { Guarded([this] { ReadWKListe(); }); });
    if (IsVerzInUse(NeuWKVerz)) {
        return ShowMeldung(this, "Hinweis",
                           MLText("Nicht geloescht, da andere Programme diese Daten offen haben:") +
                               '\n' + ForPeople(NeuWKVerz));
    }
    QString& lastVerz = AppCfg().*Art.Akt.LastVerz;
    if (WithSlash(lastVerz) == WithSlash(NeuWKVerz)) {
        lastVerz.clear();
        AppCfg().WriteAppCfgWKVerz();
    }
    for (const QString& verz : DeleteWKVerz(Art, NeuWKVerz)) {
        ShowMeldung(this, "Hinweis",
                    MLText("Verzeichnis konnte nicht vollstaendig geloescht werden:") + "\n" +
                        ForPeople(verz));
    }
}
