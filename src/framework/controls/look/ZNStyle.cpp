#include "framework/controls/look/ZNStyle.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/ZNControlsBase.h"

#include <QtWidgets>

namespace {

constexpr int ScrollBarSize = 17;
constexpr int HintDelay = 400; // milliseconds

class TZNStyle : public QProxyStyle {
public:
    TZNStyle() : QProxyStyle("Fusion") {}

    int pixelMetric(PixelMetric metric, const QStyleOption* option,
                    const QWidget* widget) const override {
        if (metric == PM_ScrollBarExtent) return ScrollBarSize;
        return QProxyStyle::pixelMetric(metric, option, widget);
    }

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* returnData) const override {
        if (hint == SH_ToolTip_WakeUpDelay) return HintDelay;
        return QProxyStyle::styleHint(hint, option, widget, returnData);
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option,
                            QPainter* canvas, const QWidget* widget) const override {
        const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (control != CC_ScrollBar || !slider) {
            QProxyStyle::drawComplexControl(control, option, canvas, widget);
            return;
        }
        const auto state = [&](SubControl part) {
            if (!(slider->activeSubControls & part)) return csNormal;
            return slider->state & State_Sunken ? csPressed : csHot;
        };
        const auto rect = [&](SubControl part) {
            return subControlRect(CC_ScrollBar, slider, part, widget);
        };
        DrawScrollBar(
            *canvas,
            {.Horizontal = slider->orientation == Qt::Horizontal,
             .Enabled = bool(slider->state & State_Enabled),
             .Bar = slider->rect,
             .FirstButton = rect(SC_ScrollBarSubLine),
             .LastButton = rect(SC_ScrollBarAddLine),
             .Thumb = slider->maximum > slider->minimum ? rect(SC_ScrollBarSlider) : QRect(),
             .FirstState = state(SC_ScrollBarSubLine),
             .LastState = state(SC_ScrollBarAddLine),
             .ThumbState = state(SC_ScrollBarSlider)});
    }

    void drawPrimitive(PrimitiveElement element, const QStyleOption* option, QPainter* canvas,
                       const QWidget* widget) const override {
        switch (element) {
        case PE_Frame: // of lists, memos and all other scroll areas
            DrawFrame(*canvas, option->rect, Look::Frame);
            DrawInnerWhiteFrame(*canvas, option->rect, 1);
            break;
        case PE_PanelTipLabel: // hints have no border
            break;
        case PE_PanelScrollAreaCorner:
            canvas->fillRect(option->rect, Look::Track);
            break;
        case PE_IndicatorItemViewItemCheck:
            DrawCheckBox(*canvas, option->rect, option->state & State_On,
                         option->state & State_MouseOver ? csHot : csNormal);
            break;
        case PE_IndicatorHeaderArrow: { // an arrow up means ascending, as in the grids
            const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option);
            const bool ascending = header && header->sortIndicator == QStyleOptionHeader::SortDown;
            DrawArrow(*canvas, option->rect, true, SmallArrowSize, ascending ? adUp : adDown);
            break;
        }
        default:
            QProxyStyle::drawPrimitive(element, option, canvas, widget);
        }
    }
};

// Translates Qt's own texts, such as the context menu of edits, with the program's text table
// (entries like "qt_&Copy" and "key_Ctrl").
class TQtTexts : public QTranslator {
public:
    using QTranslator::QTranslator;

    bool isEmpty() const override { return false; }
    QString translate(const char* context, const char* text, const char*, int) const override {
        if (QThread::currentThread() != thread()) return {};
        const QString native =
            (qstrcmp(context, "QShortcut") == 0 ? "key_" : "qt_") + QString(text);
        const QString translated = MLText(native);
        return translated == native ? QString() : translated;
    }
};

} // namespace

void InstallZNStyle() {
    QApplication::setStyle(new TZNStyle);
    QPalette colors(QColor(239, 239, 239)); // light, also if the desktop is dark
    colors.setColor(QPalette::Window, Qt::white);
    colors.setColor(QPalette::Highlight, GetButtonStateColor(csHot));
    colors.setColor(QPalette::HighlightedText, Qt::black);
    QApplication::setPalette(colors);
    QApplication::setFont(GetStdFont());
    static QPointer<TQtTexts> texts;
    if (!texts) QCoreApplication::installTranslator(texts = new TQtTexts(qApp));
}
