// Checks the look of the dialogs. QV_PICTURES=folder saves their pictures.
#include "DialogsFromMenu.h"
#include "shell/OLCfgFormat.h"
#include "shell/OLCfgSettingsPath.h"
#include "shell/OLCfgUI.h"
#include "shell/OLInfoDlg.h"
#include "shell/QVWKAuswaehlen.h"
#include "shell/QVWKBearbeiten.h"
#include "shell/QVWKLoeschen.h"
#include "shell/QVWKNeu.h"

namespace {

class DialogLook : public DialogsFromMenu, public testing::WithParamInterface<int> {};

} // namespace

TEST_P(DialogLook, AllTextsFit) {
    Register<TQVWKAuswaehlenForm>("TQVWKAuswaehlenForm");
    Register<TQVWKNeuForm>("TQVWKNeuForm");
    Register<TQVWKBearbeitenForm>("TQVWKBearbeitenForm");
    Register<TQVWKLoeschenForm>("TQVWKLoeschenForm");
    Register<TOLCfgSettingsPathForm>("TOLCfgSettingsPathForm");
    Register<TOLCfgUIForm>("TOLCfgUIForm");
    Register<TOLCfgFormatForm>("TOLCfgFormatForm");
    Register<TOLInfoForm>("TOLInfoForm");
    AppCfg().Sprache = GetParam();
    AppCfg().aktDatenVerz = QFileInfo(Verz).path() + '/';
    Start();
    const auto look = [](TZNForm* form) {
        Picture(form, QString("%1-%2").arg(form->objectName()).arg(GetParam()));
        for (auto* control : form->findChildren<QWidget*>()) {
            if (!control->isVisible() || control->property("text").toString().isEmpty()) continue;
            EXPECT_GE(control->width(), control->minimumSizeHint().width())
                << form->objectName().toStdString() << ' ' << control->objectName().toStdString();
        }
    };
    for (const char* entry : {"miWKAuswaehlen", "miWKNeu", "miWKBearbeiten", "miWKLoeschen",
                              "miCfgSettingsPath", "miCfgUI", "miCfgStdFormat", "miHilfeInfo"}) {
        In<TZNForm>(entry, look);
    }
    const TFormPtr question(CreateForm<TOLCfgSettingsCopyForm>(Main.data(), Verz));
    question->show();
    Settle();
    look(question.get());
}

INSTANTIATE_TEST_SUITE_P(GermanAndEnglish, DialogLook, testing::Values(2, 3));
