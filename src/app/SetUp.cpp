#include "app/SetUp.h"

#include "framework/basics/WKZeit.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/controls/look/ZNHint.h"
#include "framework/controls/look/ZNStyle.h"
#include "platform/system/Memory.h"
#include "services/eventor/EMWKDaten.h"
#include "services/olevents/olEventsWKDaten.h"
#include "services/oresults/OResultsWKDaten.h"
#include "services/oris/OMWKDaten.h"
#include "shell/WKMain.h"

template <class Link>
static void SetPortalLinkClass(TPortal portal) {
    SetPortalFactory(portal, [](const QString& wkVerz) { return std::make_unique<Link>(wkVerz); });
}

void SetUpApplication() {
    ConfigureAllocator();
    QApplication::setApplicationName("QV12"); // also the name of folders with the user's data
    QApplication::setApplicationVersion("V.12.1");
    QApplication::setQuitOnLastWindowClosed(false); // the main window ends the program
    InstallZNStyle();
    InstallHints();
    InstallErrorBox();
    SetWKZeitTextHook(MLText);
    SetErrorHandler(ShowUnhandledError);
    SetPortalLinkClass<TEMWKDaten>(ptEventor);
    SetPortalLinkClass<TOMWKDaten>(ptOris);
    SetPortalLinkClass<TolEvWKDaten>(ptolEvents);
    SetPortalLinkClass<TOResWKDaten>(ptOResults);
}
