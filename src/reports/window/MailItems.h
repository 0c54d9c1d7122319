// For report windows whose groups can be e-mailed as separate files.
#pragma once

#include "reports/window/BaseReport.h"

// Shows the menu "EMails". Its items write a PDF file for each club, and then send a TSendMailsMsg
// with mailCode to the main window. Call it in the window's constructor.
void DefineEMailMenu(TBaseReportForm& form, int mailCode);
