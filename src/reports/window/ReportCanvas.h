// Draws the lines of a report. Derived classes provide the sizes and fonts for the preview, paper
// and PDF files.
//
// Lengths are in the painter's units, from the left edge of the report. All fields of a line have
// the same baseline.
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

    // `rect` must have the width of the report and the height of the line. `styles` are added to
    // those of the fields.
    void DrawZeile(const TReportZeile& zeile, const QRectF& rect, TFontStyles styles = {});
    void DrawCaptions(const TRptLabelListe& liste, const QRectF& rect, const TZNFont& font);

    // Return the texts with their positions, for a line of this width.
    std::vector<TLineText> LayOutLine(const TReportZeile& zeile, double width,
                                      TFontStyles styles = {});
    std::vector<TLineText> LayOutCaptions(const TRptLabelListe& liste, double width,
                                          const TZNFont& font);

    // Draws a text outside report lines, such as on labels. If it is wider than `span`, shortens it
    // in the middle. alignment: 0 left, 1 centred, 2 right.
    struct TSpan {
        double Left, Width;
    };
    static void DrawText(QPainter& painter, TSpan span, double baseline, const QString& text,
                         const QFont& font, const QColor& color, int alignment);

protected:
    // Returns position and width of the column, without the gap to the next one.
    virtual TSpan GetSpan(const TRptLabel& column) const = 0;
    virtual double GetGap() const = 0; // between two columns
    virtual QFont GetFont(const TZNFont& font) const = 0;
    // Returns the distance from the line's lower edge to the baseline.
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
