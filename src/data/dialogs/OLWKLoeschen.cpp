#include "data/dialogs/OLWKLoeschen.h"

#include "base/Abort.h"
#include "data/competition/OpenMark.h"
#include "data/rules/Verluste.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/work/ConfirmVerluste.h"
#include "platform/files/Files.h"

namespace {
constexpr int DeleteImage = 6;
constexpr int MaxShownNames = 8;
} // namespace

TOLWKLoeschenForm::TOLWKLoeschenForm(QWidget* owner, const char* name, const TDataKind& art,
                                     const QString& question)
    : TOLWKAuswLoeBaseForm(owner, name, art), question_(question) {
    btn_OK->setText("LoeschenDel");
    btn_OK->SetImage(&ImageModul().imlDlgButtons, DeleteImage);
    btn_Cancel->setText("Schliessen");
}

void TOLWKLoeschenForm::ValidateData() {
    NeuWKVerz = SelectedWKVerzOrAbort();
    const QDate datum = tvWKListe->FocusedValue(WKCfg::WKNzDatum).toDate();
    const QString question = MLText(question_) + '\n' +
                             tvWKListe->FocusedValue(WKCfg::WKBez).toString() +
                             (datum.isValid() ? datum.toString(", dd.MM.yyyy") : QString()) + '\n' +
                             ToSystemPath(NeuWKVerz);
    const QString verluste = VerzVerluste(NeuWKVerz, Kind.IsArchiv()).Text();
    if (!FrageNein(this, FormCaption, VerlusteQuestionText(question, verluste))) Abort();
}

void TOLWKLoeschenForm::SaveData() {
    const auto showRest = qScopeGuard([this] { Guarded([this] { ReadWKListe(); }); });
    const QStringList pcs = PCsOfOtherUsersOfWK(NeuWKVerz);
    if (!pcs.isEmpty() || CloseAllTablesAndTestInUse(NeuWKVerz)) {
        return ShowMeldung(this, "Hinweis",
                           MLText("Nicht geloescht, da andere Programme diese Daten offen haben:") +
                               '\n' + ToSystemPath(NeuWKVerz) +
                               (pcs.isEmpty() ? QString() : "\nPC: " + pcs.join(", ")));
    }
    QString& lastVerz = AppCfg().*Kind.Akt.LastVerz;
    if (WithSlash(lastVerz) == WithSlash(NeuWKVerz)) {
        if (!Kind.IsArchiv()) SetOpenMark({});
        lastVerz.clear();
        AppCfg().WriteAppCfgWKVerz();
    }
    const TDeletionResult rest = DeleteWKVerz(Kind, NeuWKVerz);
    for (const QString& verz : rest.NotDeleted) {
        ShowMeldung(this, "Hinweis",
                    MLText("Verzeichnis konnte nicht vollstaendig geloescht werden:") + "\n" +
                        ToSystemPath(verz));
    }
    if (!rest.UserFiles.isEmpty()) ShowRemainingFiles(rest.UserFiles);
}

void TOLWKLoeschenForm::ShowRemainingFiles(const QStringList& names) {
    QStringList lines = names.mid(0, MaxShownNames);
    if (names.size() > MaxShownNames) lines += "...";
    ShowMeldung(this, "Hinweis",
                MLText("Geloescht. Im Ordner bleiben Dateien, die nicht vom Programm sind:") +
                    '\n' + ToSystemPath(NeuWKVerz) + "\n\n" + lines.join('\n'));
}
