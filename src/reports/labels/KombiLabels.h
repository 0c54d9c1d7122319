// Outputs labels, and with each label a small report that the window writes in WriteKombiReport().
// The window's tables must be open.
#pragma once

class TBaseReportForm;
class TZNLabelPrintout;
class TZNLabelPrintPDF;

void PrintKombiLabels(TBaseReportForm& report, TZNLabelPrintout& labels);
void PrintKombiLabels(TBaseReportForm& report, TZNLabelPrintPDF& labels);
