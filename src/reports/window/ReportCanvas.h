// Draws the lines of a report. Derived classes draw the preview, paper and PDF files, and provide
// the sizes and fonts for them.
//
// All lengths are in the painter's units, and positions are measured from the left edge of the
// report. All fields of a line have the same baseline, whatever their fonts.
#pragma once

#include "framework/formats/RptFontStyle.h"
#include "reports/model/ZNReportWriter.h"
#include "reports/window/LineTexts.h"

#include <QPainter>

class TReportCanvas {
public:
    // Painter and report must outlive this object.
    TReportCanvas(QPainter& painter, const TZNReportWriter& report)
        : Painter(painter), Report(report) {}
    virtual ~TReportCanvas() = default;
    TReportCanvas(const TReportCanvas&) = delete;

    // Draws a line. The rectangle must have the width of the report and the height of the line.
    // `styles` are added to the styles of the fields.
    void DrawLine(const TReportZeile& zeile, const QRectF& rect, TFontStyles styles = {});
    // Draws the captions above the columns.
    void DrawCaptions(const TRptLabelListe& liste, const QRectF& rect, const TZNFont& font);

    // Return the texts with their positions, for a line of this width.
    std::vector<TLineText> LayOutLine(const TReportZeile& zeile, double width,
                                      TFontStyles styles = {});
    std::vector<TLineText> LayOutCaptions(const TRptLabelListe& liste, double width,
                                          const TZNFont& font);

    // Draws a text that isn't part of a report line, such as on labels. Shortens it in the middle
    // if it is wider than `span`. `format` is that of a column: 0 left, 1 centred, 2 right.
    struct TSpan {
        double Left, Width;
    };
    static void DrawText(QPainter& painter, TSpan span, double baseline, const QString& text,
                         const QFont& font, const QColor& color, int format);

protected:
    // Returns position and width of the column, without the gap to the next one.
    virtual TSpan GetSpan(const TRptLabel& column) const = 0;
    virtual double GetGap() const = 0; // between two columns
    virtual QFont GetFont(const TZNFont& font) const = 0;
    // Returns the distance of the baseline from the lower edge of the line.
    virtual double GetLineDist(const TRptLabelListe& liste) const = 0;
    virtual QPen GetRulePen() const = 0;
    // Returns the font for the part of a message that is in this column.
    virtual const TZNFont& GetMessageFont(const TRptLabel& column) const;
    const TZNFont& GetColumnFont(const TRptLabel& column) const;

    QPainter& Painter;
    const TZNReportWriter& Report;

private:
    static void DrawTexts(QPainter& painter, const std::vector<TLineText>& texts, double left,
                          double baseline);
};
