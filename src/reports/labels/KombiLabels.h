// Outputs labels, each with a small report, which the window writes into its KombiReport. The
// window's tables must be open.
#pragma once

class TBaseReportForm;
class TZNLabelPrintout;
class TZNLabelPrintPDF;

void PrintKombiLabels(TBaseReportForm& report, TZNLabelPrintout& labels);
void PrintKombiLabels(TBaseReportForm& report, TZNLabelPrintPDF& labels);
