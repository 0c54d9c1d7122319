#include "app/SetUp.h"

#include "framework/basics/WKZeit.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/controls/look/ZNHint.h"
#include "framework/controls/look/ZNStyle.h"
#include "shell/WKMain.h"

void SetUpApplication() {
    QApplication::setApplicationName("QV12"); // names folders of the user too
    QApplication::setApplicationVersion("V.12.1");
    QApplication::setQuitOnLastWindowClosed(false); // the main window ends the program
    InstallZNStyle();
    InstallHints();
    InstallErrorBox();
    SetWKZeitTextHook(MLText);
    SetErrorHandler(ShowInternalError);
}
