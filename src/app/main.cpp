#include "app/SetUp.h"
#include "app/Windows.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/LocalTime.h"
#include "platform/system/System.h"
#include "shell/QVMain.h"
#include "shell/Splash.h"
#include "tables/engine/KarteiEngine.h"

#include <QApplication>

static int RunProgram() {
    if (IsAlreadyRunning()) {
        TMLTranslator translator(nullptr);
        translator.SetLanguage(AppCfg().Sprache);
        SystemBeep(Beep::Error);
        ShowMeldung(nullptr, GetAppVersionText(),
                    "This Tessarivandel application is already running.");
        return 0;
    }
    SetUseWindowsFont(AppCfg().UseWindowsFont);
    RegisterWindows();
    TKarteiEngine engine;
    auto* splash = new TSplashForm; // deletes itself
    splash->show();
    ProcessMessages();
    TFormPtr mainForm(CreateForm<TQVMainForm>(nullptr, splash));
    // quit() would ask all windows again whether they may close.
    mainForm->OnEnd = [] { QApplication::exit(); };
    const int result = QApplication::exec();
    mainForm.reset();
    // Deletes the closed windows while the table engine still exists.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return result;
}

int main(int argc, char** argv) {
    CacheTimeZone();
    QApplication app(argc, argv);
    SetUpApplication();
    int result = 1;
    Guarded([&] { result = RunProgram(); });
    return result;
}
