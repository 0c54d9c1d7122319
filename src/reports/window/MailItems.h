// For report windows whose groups can be e-mailed, each in a separate file.
#pragma once

#include "reports/window/BaseReport.h"

// Call it in the window's constructor. Shows the menu "EMails", whose items write the files and
// then send a TSendMailsMsg with mailCode to the main window.
void DefineEMailMenu(TBaseReportForm& form, int mailCode);
