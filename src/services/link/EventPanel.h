// Shows the linked event at the top of a report window.
#pragma once

#include "reports/window/BaseReport.h"
#include "services/link/ServiceLink.h"

// Shows the link's event at the top of the window. Call it in the window's constructor. From then
// on, the messages of the link belong to this window.
inline void ShowEventPanel(TBaseReportForm& window, TServiceLink& link) {
    link.SetOwner(&window);
    link.AddEventGroup(window.TopPanel);
    window.TopPanel->Items->setStretch(window.TopPanel->Items->count() - 1, 1);
    window.TopPanel->show();
}
