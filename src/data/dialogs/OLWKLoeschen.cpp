#include "data/dialogs/OLWKLoeschen.h"

#include "base/Abort.h"
#include "data/competition/OpenMark.h"
#include "data/rules/Verluste.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/VerlustFrage.h"
#include "platform/files/Files.h"

namespace {
constexpr int DeleteImage = 6;
constexpr int MostNames = 8;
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
    const QDate datum = tvWKListe->FocusedValue(WKCfg::WKNzDatum).toDate();
    const QString question = MLText(question_) + '\n' +
                             tvWKListe->FocusedValue(WKCfg::WKBez).toString() +
                             (datum.isValid() ? datum.toString(", dd.MM.yyyy") : QString()) + '\n' +
                             ForPeople(NeuWKVerz);
    const QString verluste = VerzVerluste(NeuWKVerz, Art.IsArchiv()).Text();
    if (!FrageNein(this, FormCaption, VerlustText(question, verluste))) Abort();
}

void TOLWKLoeschenForm::SaveData() {
    const auto showRest = qScopeGuard([this] { Guarded([this] { ReadWKListe(); }); });
    const QStringList pcs = OpenOnOthers(NeuWKVerz);
    if (!pcs.isEmpty() || IsVerzInUse(NeuWKVerz)) {
        return ShowMeldung(this, "Hinweis",
                           MLText("Nicht geloescht, da andere Programme diese Daten offen haben:") +
                               '\n' + ForPeople(NeuWKVerz) +
                               (pcs.isEmpty() ? QString() : "\nPC: " + pcs.join(", ")));
    }
    QString& lastVerz = AppCfg().*Art.Akt.LastVerz;
    if (WithSlash(lastVerz) == WithSlash(NeuWKVerz)) {
        if (!Art.IsArchiv()) MarkAsOpen({});
        lastVerz.clear();
        AppCfg().WriteAppCfgWKVerz();
    }
    const TLoeschRest rest = DeleteWKVerz(Art, NeuWKVerz);
    for (const QString& verz : rest.NotDeleted) {
        ShowMeldung(this, "Hinweis",
                    MLText("Verzeichnis konnte nicht vollstaendig geloescht werden:") + "\n" +
                        ForPeople(verz));
    }
    if (!rest.Others.isEmpty()) ShowOthers(rest.Others);
}

void TOLWKLoeschenForm::ShowOthers(const QStringList& names) {
    QStringList lines = names.mid(0, MostNames);
    if (names.size() > MostNames) lines += "...";
    ShowMeldung(this, "Hinweis",
                MLText("Geloescht. Im Ordner bleiben Dateien, die nicht vom Programm sind:") +
                    '\n' + ForPeople(NeuWKVerz) + "\n\n" + lines.join('\n'));
}
