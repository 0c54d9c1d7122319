// Report windows whose groups can be mailed, each as a file of its own.
#pragma once

#include "reports/window/BaseReport.h"

// For their constructors: shows the menu "EMails". Its items write the files and then send the main
// window a TSendMailsMsg with this code. A later call replaces the code.
void EnableEMailMenu(TBaseReportForm& form, int mailCode);
