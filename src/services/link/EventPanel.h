// The linked event at the top of a report window.
#pragma once

#include "reports/window/BaseReport.h"
#include "services/link/ServiceLink.h"

// For the window's constructor. The link's messages are the window's from now on.
inline void ShowEventPanel(TBaseReportForm& window, TServiceLink& link) {
    link.SetOwner(&window);
    link.AddEventGroup(window.TopPanel);
    window.TopPanel->Items->setStretch(window.TopPanel->Items->count() - 1, 1);
    window.TopPanel->show();
}
