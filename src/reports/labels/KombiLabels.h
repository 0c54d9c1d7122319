// Outputs labels, and with each label a small report that the window writes in WriteKombiReport().
// The window's tables must be open.
#pragma once

class TBaseReportForm;
class TZNLabelPrintout;
class TZNLabelPrintPDF;

void PrintLabelsWithReports(TBaseReportForm& report, TZNLabelPrintout& labels);
void PrintLabelsWithReports(TBaseReportForm& report, TZNLabelPrintPDF& labels);
