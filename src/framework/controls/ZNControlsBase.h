// The look that all windows share: colours by control state, presets of controls, fonts and the
// routines that draw.
//
// Lengths are pixels at 96 dpi; Qt scales them. The scale factor only decides how many real pixels
// a line is wide and whether large icons are taken.
#pragma once

#include <QColor>
#include <QFont>
#include <QPainter>

#include <array>

class QWidget;

enum TZNState { csNormal, csHot, csPressed, csFocused, csDisabled };

// --- Colours ---

namespace Look {
inline const QColor Glyph{0x46, 0x62, 0x75}; // arrows and the signs on edit buttons
inline const QColor Frame{0xA2, 0xC7, 0xE4};
inline const QColor DisabledText{0x80, 0x80, 0x80};
inline const QColor Error{0xFF, 0xDD, 0xDD}; // hints at faulty fields, caption of error boxes
inline const QColor TitleBar{0xA8, 0xD8, 0xFF};
inline const QColor BottomPanel{0xF4, 0xF8, 0xFB};
inline const QColor Track{0xF8, 0xFA, 0xFC}; // of scroll bars, also the ground of slide panels
inline const QColor DeadTrack{0xF4, 0xF4, 0xF4};
} // namespace Look

QColor GetButtonStateColor(TZNState state); // fills
QColor GetFrameStateColor(TZNState state);
QColor GetEnabledFontColor(bool enabled);
QColor GetStateTextColor(TZNState state);
QColor GetCaptionColor(); // caption bars of small windows that report no error
// By percent of the way to black or white.
QColor DarkenColor(const QColor& color, int percent);
QColor LightenColor(const QColor& color, int percent);
QColor WithAlpha(QColor color, int alpha);

// --- Presets ---

using TStateColors = std::array<QColor, 5>; // by TZNState, each with its opacity

struct TZNButtonOptions {
    TStateColors Fill, Frame, Font, Arrow;
    int FrameWidth = 1;
    int ArrowSize = 9;
};
// The signs on the buttons at the ends of edits.
struct TZNEditButtonOptions {
    TStateColors Glyph;
};
struct TZNEditOptions {
    TStateColors Fill, Frame, Font;
    int FrameWidth = 1;
};
struct TZNCheckBoxOptions {
    TStateColors Fill, Frame, CheckMark;
    int ShapeSize = 18;
};

void InitButtonOptions(TZNButtonOptions& options, bool withFontColors);
void InitFlatButtonOptions(TZNButtonOptions& options); // no ground until the mouse is on it
void InitEditButton(TZNEditButtonOptions& options);
void InitEditOptions(TZNEditOptions& options);
inline void InitMemoOptions(TZNEditOptions& options) {
    InitEditOptions(options);
}
void InitCheckBoxOptions(TZNCheckBoxOptions& options, bool readOnly);
void InitCheckMarkColors(TZNCheckBoxOptions& options, double scaleFactor);

// --- Fonts ---

// From the configuration, before the first window is made. The standard font also becomes the font
// of everything that has none of its own.
void SetUseWindowsFont(bool use);
int GetStdFontHeight();       // pixels
QFont GetStdFont();           // with that height
void SetStdFont(QFont& font); // only the family; height and style stay
// Only with the system's font: gives fonts of the usual height the standard one.
void AdjustStdFont(QFont& font);
// A control with a font of its own for its head.
class IZNHeaderFont {
public:
    virtual ~IZNHeaderFont() = default;
    virtual QFont HeaderFont() const = 0;
    virtual void SetHeaderFont(const QFont& font) = 0;
};
void InitFormFonts(QWidget* form); // the form and all controls on it

struct TZNFontMetrics {
    int CharWidth; // average of A to Z and a to z
    int Height;
    int ExternalLeading;
    int Descent;
    int Step; // a sixteenth of the height, at least 1
};
TZNFontMetrics GetFontMetrics(const QPainter& canvas);
double GetAvgCharSize(const QFontMetricsF& metrics);

// --- Places. What follows the width of its panel lies in a Qt layout instead. ---

void CenterVert(const QWidget* control, QWidget* other); // moves the other
void AlignRightTo(QWidget* control, const QWidget* other);
void StretchRightTo(QWidget* control, const QWidget* other);

// --- Drawing. The canvas knows its scale factor. ---

double ScaleFactor(const QWidget* control);
double ScaleFactor(const QPainter& canvas);
QColor GetGlyphColor(double scaleFactor); // thin lines are darker

// An outline inside the rectangle, so many real pixels wide whatever the scale.
void DrawFrame(QPainter& canvas, const QRect& rect, const QColor& color, int width = 1,
               Qt::Edges sides = Qt::TopEdge | Qt::LeftEdge | Qt::RightEdge | Qt::BottomEdge);
void FillButtonState(QPainter& canvas, const QRect& rect, TZNState state);
void FillHeader(QPainter& canvas, const QRect& rect, bool highlight, bool withFrame,
                TZNState state);
void DrawStateFrame(QPainter& canvas, const QRect& rect, TZNState state);
void DrawInnerWhiteFrame(QPainter& canvas, const QRect& rect, int count);

enum TArrowDirection { adUp, adDown, adLeft, adRight };
constexpr double DisabledOpacity = 80 / 255.0; // of pictures on disabled controls
constexpr int SmallArrowSize = 9;
constexpr int ChevronSize = 12;
void DrawArrow(QPainter& canvas, const QRect& rect, bool enabled, int size,
               TArrowDirection direction);
void DrawCheckBox(QPainter& canvas, const QRect& rect, bool checked, TZNState state);
// 0 green, 1 red, 2 purple, 3 orange, 4 black.
QColor GetLedColor(int status);
void DrawLed(QPainter& canvas, const QRect& rect, int status);
// Where a dragged column would go.
void DrawMarkerLine(QPainter& canvas, const QRect& arrowRect, const QRect& lineRect);

struct TScrollBarParts {
    bool Horizontal = false;
    bool Enabled = true;
    QRect Bar, FirstButton, LastButton, Thumb; // without a range the thumb is empty
    TZNState FirstState = csNormal, LastState = csNormal, ThumbState = csNormal;
};
void DrawScrollBar(QPainter& canvas, const TScrollBarParts& parts);
