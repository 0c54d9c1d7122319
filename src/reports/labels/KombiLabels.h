// Outputs labels, and a small report after each label. The window writes this report into its
// KombiReport. The tables of the window must be open.
#pragma once

class TBaseReportForm;
class TZNLabelPrintout;
class TZNLabelPrintPDF;

void PrintKombiLabels(TBaseReportForm& report, TZNLabelPrintout& labels);
void PrintKombiLabels(TBaseReportForm& report, TZNLabelPrintPDF& labels);
