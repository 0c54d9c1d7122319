// Lays a report out on pages: where they break, their head, the captions of the columns, and what
// is repeated of a group that goes on. The printer and PDF files derive from it.
//
// One object serves one output. It takes the lines as they are when it is made; the layouts are the
// report's own, which must outlive it.
#pragma once

#include "reports/output/ReportHead.h"
#include "reports/print/OutputSurface.h"

class TZNReportPrintBase {
public:
    virtual ~TZNReportPrintBase() = default;
    TZNReportPrintBase(const TZNReportPrintBase&) = delete;

    bool ShowBox = true;       // somebody is there: asks before a report that is too wide
    bool DoPrintHeader = true; // the head of the page and the captions

    // Raises what goes wrong, and aborts when the user doesn't want it.
    virtual void Print() = 0;

protected:
    TZNReportPrintBase(TZNReportWriter& report, TReportHead head);

    struct TPageSetup {
        QMargins Margins;   // tenths of a millimetre from the edges of the paper
        bool Seitentrennen; // each group on a new page
        double Gap;         // between columns, in letters
    };
    // Measures, and draws nothing yet. The surface must live as long as pages are printed.
    void BeginOutput(TOutputSurface& surface, const TPageSetup& setup);
    void PrintPages();

    virtual void NewPage() { surface_->NewPage(); } // also for the first one
    virtual void AfterLine() {}

    TZNReportWriter& ReportWriter;
    const std::vector<TReportZeile> Zeilen;
    const QString FktStr; // the list's title, translated

    int aktZeile = 0;
    int Seite = 0;             // 0 before the first page, -1 when the next one is number 1
    bool IsTrennseite = false; // the new page is one because a group begins

private:
    class TCanvas;

    int SetPrintArea(const QMargins& margins); // returns its width in tenths of a millimetre
    void ConfirmIfTooWide(int druckBreite, int charWidth);

    bool AtEnd() const { return aktZeile >= std::ssize(Zeilen); }
    int GetLineHeight(int zTyp) const;
    int HeightWithFollowing(int following) const; // of this line with so many more
    bool FitsOnPage(int following) const;
    bool FitsOnNewPage(int following) const;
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
    void PrintLine(const TReportZeile& zeile, TFontStyles styles = {}); // and moves down
    void PrintLine(const TReportZeile& zeile, TFontStyles styles, int width);
    void DrawOnCanvas(std::function<void(TReportCanvas&)> drawing);
    void PrintRule(int y);

    const TReportHead head_;
    const QString DatumStr;
    TOutputSurface* surface_ = nullptr;
    TPictureCache pictures_;

    // Units of the surface, but for the gap, which is in tenths of a millimetre as columns are.
    int prLRand = 0, prORand = 0, LineWakt = 0, DruckHoehe = 0;
    int DefLineH = 0, DefLineDist = 0, Weight = 1;
    int ColW = 0;
    bool prSeitentrennen = false;
    bool isTooWide_ = false;

    int aktPosY = 0;    // upper edge of the next line
    int firstPosY_ = 0; // that of the first line below the captions
    bool hasPrintedLine_ = false;
    const TReportZeile* LastHeader = nullptr;
    const TReportZeile* lastBlock_ = nullptr; // to which the next lines may belong
    std::vector<const TReportZeile*> SubHeaders;
};
