// The commands of report windows that create pages: printing and PDF files, for reports and labels,
// and the files for e-mails. Each command shows its dialog, stores the choices, and writes the
// output. Only then does it set the window's flag for success, such as LastPdfOK.
#pragma once

void InstallPrintOutputs(); // at program start
