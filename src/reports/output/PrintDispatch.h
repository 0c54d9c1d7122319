// The commands of report windows for printing, PDF files and e-mails. Each one shows its dialog,
// stores the choices, writes the output, and then sets its flag for success, such as LastPdfOK.
#pragma once

void InstallPrintOutputs(); // at program start
