// Lays a report out on pages, with page heads, column captions and repeated group headers. Derived
// classes print the pages or write them to PDF files.
//
// Use a new object for each output. The report must outlive it.
#pragma once

#include "reports/output/ReportHead.h"
#include "reports/print/OutputSurface.h"

class TZNReportPrintBase {
public:
    virtual ~TZNReportPrintBase() = default;
    TZNReportPrintBase(const TZNReportPrintBase&) = delete;

    bool ShowBox = true;       // for a user: shows the progress, and asks if the report is too wide
    bool DoPrintHeader = true; // prints page heads and column captions

    // Throws if the output fails, and aborts if the user cancels it.
    virtual void Print() = 0;

protected:
    TZNReportPrintBase(TZNReportWriter& report, TReportHead head);

    struct TPageSetup {
        QMargins Margins;   // tenths of a millimetre from the edges of the paper
        bool Seitentrennen; // each group on a new page
        double Gap;         // between columns, in average characters
    };
    // Measures the report without drawing. The surface must exist until all pages are printed.
    void BeginOutput(TOutputSurface& surface, const TPageSetup& setup);
    void PrintPages();

    virtual void NewPage() { surface_->NewPage(); } // also for the first one
    virtual void AfterLine() {}

    TZNReportWriter& ReportWriter;
    const std::vector<TReportZeile> Zeilen;
    const QString FktStr; // translated title of the list

    int aktZeile = 0;
    int Seite = 0;             // 0 before the first page, -1 if the next page gets number 1
    bool IsTrennseite = false; // the new page was started because a group begins

private:
    class TCanvas;

    // Returns the report's area on the paper, in tenths of a millimetre. Throws if there is none.
    QRect ComputePrintArea(const QMargins& margins) const;
    void CheckWidthAndConfirm(int druckBreite, int charWidth);

    bool AtEnd() const { return aktZeile >= std::ssize(Zeilen); }
    int GetLineHeight(int zTyp) const;
    // Height of the current line and the `followingLines` next ones.
    int HeightWithFollowing(int followingLines) const;
    bool FitsOnPage(int followingLines) const;
    bool FitsOnNewPage(int followingLines) const;
    bool NeedsNewPage() const;
    void SkipBreakLines();
    void StartPage();

    void PrintPictures();
    void PrintPageHead();
    void PrintProgCaption(int left, int right, int bottom);
    void PrintColumnHeadings();
    void PrintContinuation();
    void RepeatGroupHeader();
    void CollectSubHeaders();
    void PrintReportLine();
    // Prints a line and moves the position below it.
    void PrintLine(const TReportZeile& zeile, TFontStyles styles = {});
    void PrintLine(const TReportZeile& zeile, TFontStyles styles, int width);
    void DrawOnCanvas(std::function<void(TReportCanvas&)> drawing);
    void PrintRule(int y);

    const TReportHead head_;
    const QString DatumStr;
    TOutputSurface* surface_ = nullptr;
    TPictureCache pictures_;

    // Lengths in units of surface_ (the output), except ColW: the column gap in 1/10 mm.
    int prLRand = 0, prORand = 0, LineWakt = 0, DruckHoehe = 0;
    int DefLineH = 0, DefLineDist = 0, Weight = 1;
    int ColW = 0;
    bool prSeitentrennen = false;
    bool isTooWide_ = false;

    int aktPosY = 0;    // upper edge of the next line
    int firstPosY_ = 0; // upper edge of the first line below the captions
    bool hasPrintedLine_ = false;
    const TReportZeile* LastHeader = nullptr;
    // Line that is repeated if the next lines are on a new page.
    const TReportZeile* lastBlock_ = nullptr;
    std::vector<const TReportZeile*> SubHeaders;
};
