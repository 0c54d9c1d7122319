// Labels that are each followed by a small report of their own, which the window writes into its
// KombiReport. Its tables are open meanwhile.
#pragma once

class TBaseReportForm;
class TZNLabelPrintout;
class TZNLabelPrintPDF;

void PrintKombiLabels(TBaseReportForm& report, TZNLabelPrintout& labels);
void PrintKombiLabels(TBaseReportForm& report, TZNLabelPrintPDF& labels);
