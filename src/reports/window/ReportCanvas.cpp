#include "reports/window/ReportCanvas.h"

#include <QFontMetricsF>

void TReportCanvas::DrawFieldText(TSpan span, double baseline, const QString& text,
                                  const TZNFont& font, int format) {
    DrawText(Painter, span, baseline, text, GetFont(font), font.Color, format);
}

void TReportCanvas::DrawText(QPainter& painter, TSpan span, double baseline, const QString& text,
                             const QFont& font, const QColor& color, int format) {
    if (text.isEmpty() || span.Width <= 0) return;
    const QFontMetricsF metrics(font, painter.device());
    const double unused = span.Width - metrics.horizontalAdvance(text);
    const double left = span.Left + (format == 2 ? unused : format == 1 ? unused / 2 : 0);

    if (painter.font() != font) painter.setFont(font);
    painter.setPen(color);
    if (unused >= 0) {
        painter.drawText(QPointF(left, baseline), text);
        return;
    }
    const double height = metrics.height();
    painter.save();
    painter.setClipRect(QRectF(span.Left, baseline - height, span.Width, 2 * height),
                        Qt::IntersectClip);
    painter.drawText(QPointF(left, baseline), text);
    painter.restore();
}

const TZNFont& TReportCanvas::GetColumnFont(const TRptLabel& column) const {
    return column.Font ? *column.Font : Report.DefaultFont;
}

const TZNFont& TReportCanvas::GetMessageFont(const TRptLabel& column) const {
    return GetColumnFont(column);
}

void TReportCanvas::DrawLine(const TReportZeile& zeile, const QRectF& rect, TFontStyles styles) {
    switch (zeile.zTyp) {
    case ztLeer:
    case ztFF:
    case ztCondFF:
    case ztResetPageNo:
        return;
    case ztStrich: {
        const double middle = rect.top() + rect.height() / 2;
        Painter.setPen(GetRulePen());
        Painter.drawLine(QPointF(rect.left(), middle), QPointF(rect.right(), middle));
        return;
    }
    default:
        break;
    }

    const TRptLabelListe& liste = Report.GetLabelListe(zeile.zTyp);
    const bool hasColumns = zeile.zTyp == ztHeader || zeile.zTyp > ztListe;
    const double baseline = rect.bottom() - GetLineDist(liste);
    // Each field ends with a TAB; a message may have none.
    qsizetype start = 0;
    for (int i = 0; i < liste.Count() && start < zeile.Zeilentext.size(); ++i) {
        qsizetype end = zeile.Zeilentext.indexOf('\t', start);
        if (end < 0) end = zeile.Zeilentext.size();
        QString text = zeile.Zeilentext.mid(start, end - start);
        start = end + 1;

        const TRptLabel& column = liste[i];
        if (text.isEmpty() || (hasColumns && !column.ShowField)) continue;
        const TFontStyles own = ParseRptFontStyle(text);
        const TZNFont font =
            WithStyles(hasColumns ? GetColumnFont(column) : GetMessageFont(column), own | styles);
        TSpan span = GetSpan(column);
        if (!hasColumns) {
            // Messages begin at the left edge and are as long as they like.
            if (i == 0) span.Left = 0;
            span.Width = rect.width() - span.Left;
        }
        span.Left += rect.left();
        DrawFieldText(span, baseline, text, font, hasColumns ? column.Format : 0);
    }
}

void TReportCanvas::DrawCaptions(const TRptLabelListe& liste, const QRectF& rect,
                                 const TZNFont& font) {
    const double baseline =
        rect.bottom() - QFontMetricsF(GetFont(font), Painter.device()).descent();
    for (const TRptLabel& column : liste) {
        if (!column.ShowField) continue;
        TSpan span = GetSpan(column);
        span.Left += rect.left();
        DrawFieldText(span, baseline, column.Caption, font, column.Format);
    }
}
