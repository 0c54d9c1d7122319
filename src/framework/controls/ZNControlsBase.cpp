#include "framework/controls/ZNControlsBase.h"

#include <QtWidgets>

#include <cmath>

// --- Colours ---

QColor GetButtonStateColor(TZNState state) {
    static const QColor colors[] = {0xD4E6F3, 0xFFE483, 0xBFD9ED, 0xA2C7E4, 0xD5D5DE};
    return colors[state];
}

QColor GetFrameStateColor(TZNState state) {
    static const QColor colors[] = {0xA2C7E4, 0xE7C146, 0x73A6CF, 0x73A6CF, 0xD5D5DE};
    return colors[state];
}

QColor GetEnabledFontColor(bool enabled) {
    return enabled ? QColor(Qt::black) : Look::DisabledText;
}

QColor GetStateTextColor(TZNState state) {
    return state == csDisabled ? Look::DisabledText
                               : QApplication::palette().color(QPalette::WindowText);
}

QColor GetCaptionColor() {
    return 0xD2E9FF;
}

namespace {

QColor BlendTowards(const QColor& color, int percent, int targetLevel) {
    percent = std::clamp(percent, 0, 100);
    const auto channel = [&](int value) {
        return value + static_cast<int>(std::lround((targetLevel - value) * percent / 100.0));
    };
    return QColor(channel(color.red()), channel(color.green()), channel(color.blue()),
                  color.alpha());
}

TStateColors UniformStateColors(const QColor& color) {
    return {color, color, color, color, color};
}

} // namespace

QColor DarkenColor(const QColor& color, int percent) {
    return BlendTowards(color, percent, 0);
}

QColor LightenColor(const QColor& color, int percent) {
    return BlendTowards(color, percent, 255);
}

QColor WithAlpha(QColor color, int alpha) {
    color.setAlpha(alpha);
    return color;
}

// --- Presets ---

void InitButtonOptions(TZNButtonOptions& options, bool withFontColors) {
    options.Arrow = UniformStateColors(Look::Glyph);
    options.Arrow[csDisabled].setAlpha(125);
    options.Arrow[csFocused].setAlpha(200);
    options.ArrowSize = SmallArrowSize;

    options.Fill[csNormal] = GetButtonStateColor(csNormal);
    options.Fill[csHot] = GetButtonStateColor(csHot);
    options.Fill[csPressed] = GetButtonStateColor(csFocused);
    options.Fill[csFocused] = GetButtonStateColor(csPressed);
    options.Fill[csDisabled] = WithAlpha(GetButtonStateColor(csDisabled), 120);
    options.Frame = options.Fill;
    options.FrameWidth = 1;

    if (!withFontColors) return;
    options.Font = UniformStateColors(Qt::black);
    options.Font[csDisabled] = Look::DisabledText;
}

void InitFlatButtonOptions(TZNButtonOptions& options) {
    for (TStateColors* colors : {&options.Fill, &options.Frame}) {
        for (const TZNState state : {csNormal, csFocused, csDisabled}) {
            (*colors)[state].setAlpha(0);
        }
        for (const TZNState state : {csHot, csPressed}) (*colors)[state].setAlpha(255);
    }
}

void InitEditButton(TZNEditButtonOptions& options) {
    options.Glyph = UniformStateColors(Look::Glyph);
}

void InitEditOptions(TZNEditOptions& options) {
    options.Fill = UniformStateColors(Qt::white);
    options.Font = UniformStateColors(Qt::black);
    options.Font[csDisabled] = Look::DisabledText;
    for (int state = csNormal; state <= csDisabled; ++state) {
        options.Frame[state] = GetFrameStateColor(static_cast<TZNState>(state));
    }
    options.FrameWidth = 1;
}

void InitCheckBoxOptions(TZNCheckBoxOptions& options, bool readOnly) {
    options.ShapeSize = 18;
    options.Fill = UniformStateColors(Qt::white);
    options.Frame = UniformStateColors(Look::Frame);
    options.Fill[csDisabled].setAlpha(150);
    options.Frame[csDisabled] = GetFrameStateColor(csDisabled);
    if (readOnly) return;
    for (const TZNState state : {csHot, csPressed}) {
        options.Fill[state] = GetButtonStateColor(csHot);
        options.Frame[state] = GetFrameStateColor(state);
    }
}

void InitCheckMarkColors(TZNCheckBoxOptions& options, double scaleFactor) {
    options.CheckMark = UniformStateColors(GetGlyphColor(scaleFactor));
}

// --- Fonts ---

namespace {
constexpr int DesignHeight = 11;
bool useWindowsFont = false;
} // namespace

void SetUseWindowsFont(bool use) {
    useWindowsFont = use;
    QApplication::setFont(GetStdFont());
}

int GetStdFontHeight() {
    return useWindowsFont ? 12 : DesignHeight;
}

QFont GetStdFont() {
    QFont font;
    SetStdFont(font);
    font.setPixelSize(GetStdFontHeight());
    return font;
}

void SetStdFont(QFont& font) {
    if (useWindowsFont) {
        font.setFamilies(QFontDatabase::systemFont(QFontDatabase::GeneralFont).families());
    } else {
        // The other two fonts, nearly as wide, are for systems without Tahoma.
        font.setFamilies({"Tahoma", "DejaVu Sans Condensed", "Liberation Sans"});
        font.setStyleStrategy(QFont::PreferAntialias);
    }
}

void AdjustStdFont(QFont& font) {
    if (!useWindowsFont) return;
    if (font.pixelSize() == DesignHeight) font.setPixelSize(GetStdFontHeight());
    SetStdFont(font);
}

void InitFormFonts(QWidget* form) {
    QFont font = form->font();
    SetStdFont(font);
    if (font.pixelSize() == DesignHeight) font.setPixelSize(GetStdFontHeight());
    form->setFont(font);
    for (QWidget* control : form->findChildren<QWidget*>()) {
        // Skips controls without a font of their own, which use the form's font.
        if (control->testAttribute(Qt::WA_SetFont)) {
            font = control->font();
            AdjustStdFont(font);
            control->setFont(font);
        }
        if (auto* header = dynamic_cast<IZNHeaderFont*>(control)) {
            font = header->HeaderFont();
            AdjustStdFont(font);
            header->SetHeaderFont(font);
        }
    }
}

double GetAvgCharSize(const QFontMetricsF& metrics) {
    return metrics.horizontalAdvance("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz") / 52;
}

TZNFontMetrics GetFontMetrics(const QPainter& canvas) {
    const QFontMetrics metrics = canvas.fontMetrics();
    return {.CharWidth =
                static_cast<int>(GetAvgCharSize(QFontMetricsF(canvas.font(), canvas.device()))),
            .Height = metrics.height(),
            .ExternalLeading = metrics.leading(),
            .Descent = metrics.descent(),
            .Step = std::max(1, static_cast<int>(std::lround(metrics.height() / 16.0)))};
}

// --- Places ---

void CenterVert(const QWidget* reference, QWidget* movedControl) {
    movedControl->move(movedControl->x(),
                       reference->y() + (reference->height() - movedControl->height()) / 2);
}

void AlignRightTo(QWidget* control, const QWidget* reference) {
    control->move(reference->x() + reference->width() - control->width(), control->y());
}

void StretchRightTo(QWidget* control, const QWidget* reference) {
    control->resize(reference->x() + reference->width() - control->x(), control->height());
}
