#pragma once

#include "reports/window/BaseReport.h"
#include "services/link/ServiceLink.h"

// Shows the link's event at the top of the window, which becomes the parent of the link's messages.
// Call it in the window's constructor.
inline void ShowEventPanel(TBaseReportForm& window, TServiceLink& link) {
    link.SetOwner(&window);
    link.AddEventGroupBox(window.TopPanel);
    window.TopPanel->Items->setStretch(window.TopPanel->Items->count() - 1, 1);
    window.TopPanel->show();
}
