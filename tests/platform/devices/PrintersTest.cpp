#include "platform/devices/Printers.h"

#include <QPrinter>
#include <gtest/gtest.h>

TEST(Printers, AMissingPrinterIsReplaced) {
    SetPrinterOptions("no such printer", true, 11);
    EXPECT_TRUE(ReadPrinterNames().contains(CurrentPrinterName()));
    EXPECT_GT(GetPrinterPage().Paper.width(), GetPrinterPage().Paper.height());
    EXPECT_FALSE(GetPaperList().empty());
}

TEST(Printers, PdfAsksForAFileName) {
    SetPrinterOptions(PdfPrinterName, false);
    QString answer;
    SetPdfFileChooser([&](QWidget*, const QString&) { return answer; });
    EXPECT_FALSE(PreparePrintJob(nullptr, "Startliste"));
    answer = "/tmp/liste";
    EXPECT_TRUE(PreparePrintJob(nullptr, "Startliste"));
    EXPECT_EQ(CurrentPrinter().outputFileName(), "/tmp/liste.pdf");
    SetPdfFileChooser({});
}
