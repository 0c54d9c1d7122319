// Draws the lines of a report: in the preview, on paper and in PDF files.
//
// Each of them says how long things are there and which fonts it takes. All lengths are those of
// the painter, and lines go from the left edge of the report. The fields of a line stand on one
// baseline, whatever their fonts.
#pragma once

#include "framework/formats/RptFontStyle.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/window/LineTexts.h"

#include <QPainter>

class TReportCanvas {
public:
    // Both must outlive it.
    TReportCanvas(QPainter& painter, const TZNReportWriter& report)
        : Painter(painter), Report(report) {}
    virtual ~TReportCanvas() = default;
    TReportCanvas(const TReportCanvas&) = delete;

    // The rectangle is as wide as the report and as high as the line. The styles come to those that
    // the fields have themselves.
    void DrawLine(const TReportZeile& zeile, const QRectF& rect, TFontStyles styles = {});
    // What stands above the columns.
    void DrawCaptions(const TRptLabelListe& liste, const QRectF& rect, const TZNFont& font);

    // Their texts where they are drawn, for a line of that width.
    std::vector<TLineText> LayOutLine(const TReportZeile& zeile, double width,
                                      TFontStyles styles = {});
    std::vector<TLineText> LayOutCaptions(const TRptLabelListe& liste, double width,
                                          const TZNFont& font);

    // A text between two places, shortened in its middle when it is too long. Format is that of a
    // column. For what isn't a line of a report, as on labels.
    struct TSpan {
        double Left, Width;
    };
    static void DrawText(QPainter& painter, TSpan span, double baseline, const QString& text,
                         const QFont& font, const QColor& color, int format);

protected:
    // Without the gap to the next column.
    virtual TSpan GetSpan(const TRptLabel& column) const = 0;
    virtual double GetGap() const = 0; // between two columns
    virtual QFont GetFont(const TZNFont& font) const = 0;
    // Of the baseline from the lower edge of the line.
    virtual double GetLineDist(const TRptLabelListe& liste) const = 0;
    virtual QPen GetRulePen() const = 0;
    // Of the field of a message that stands in this column.
    virtual const TZNFont& GetMessageFont(const TRptLabel& column) const;
    const TZNFont& GetColumnFont(const TRptLabel& column) const;

    QPainter& Painter;
    const TZNReportWriter& Report;

private:
    static void DrawTexts(QPainter& painter, const std::vector<TLineText>& texts, double left,
                          double baseline);
};
