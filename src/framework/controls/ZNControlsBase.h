// The look that all windows share: colours for each state of a control, presets for controls, fonts
// and drawing functions.
//
// Lengths are pixels at 96 dpi, which Qt scales. ScaleFactor() is only needed for large icons and
// for line widths in real pixels.
#pragma once

#include <QColor>
#include <QFont>
#include <QPainter>

#include <array>

class QWidget;

enum TZNState { csNormal, csHot, csPressed, csFocused, csDisabled };

// --- Colours ---

namespace Look {
inline const QColor Glyph{0x46, 0x62, 0x75}; // arrows and the symbols on edit buttons
inline const QColor Frame{0xA2, 0xC7, 0xE4};
inline const QColor DisabledText{0x80, 0x80, 0x80};
inline const QColor Error{0xFF, 0xDD, 0xDD}; // error hints at fields, and title bars of error boxes
inline const QColor TitleBar{0xA8, 0xD8, 0xFF};
inline const QColor BottomPanel{0xF4, 0xF8, 0xFB};
inline const QColor Track{0xF8, 0xFA, 0xFC}; // background of scroll bars and slide panels
inline const QColor DeadTrack{0xF4, 0xF4, 0xF4};
} // namespace Look

QColor GetButtonStateColor(TZNState state); // fill colour
QColor GetFrameStateColor(TZNState state);
QColor GetEnabledFontColor(bool enabled);
QColor GetStateTextColor(TZNState state);
QColor GetCaptionColor(); // for title bars of small windows, except error boxes
// Mix a colour with black or white. 100 percent gives black or white.
QColor DarkenColor(const QColor& color, int percent);
QColor LightenColor(const QColor& color, int percent);
QColor WithAlpha(QColor color, int alpha);

// --- Presets ---

using TStateColors = std::array<QColor, 5>; // index: TZNState; includes the opacity

struct TZNButtonOptions {
    TStateColors Fill, Frame, Font, Arrow;
    int FrameWidth = 1;
    int ArrowSize = 9;
};
// The symbols on the buttons at the ends of edits.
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
// The button has no background unless the mouse is over it.
void InitFlatButtonOptions(TZNButtonOptions& options);
void InitEditButton(TZNEditButtonOptions& options);
void InitEditOptions(TZNEditOptions& options);
inline void InitMemoOptions(TZNEditOptions& options) {
    InitEditOptions(options);
}
void InitCheckBoxOptions(TZNCheckBoxOptions& options, bool readOnly);
void InitCheckMarkColors(TZNCheckBoxOptions& options, double scaleFactor);

// --- Fonts ---

// Call this before the first window is created. Also makes the standard font the application's
// default font.
void SetUseWindowsFont(bool use);
int GetStdFontHeight();       // pixels
QFont GetStdFont();           // with the standard height
void SetStdFont(QFont& font); // sets only the family; height and style stay
// Gives `font` the standard family. If it has the height for which the windows were designed, gives
// it the standard height. Does nothing unless SetUseWindowsFont(true) was called.
void AdjustStdFont(QFont& font);
// Implemented by controls whose header has a font of its own.
class IZNHeaderFont {
public:
    virtual ~IZNHeaderFont() = default;
    virtual QFont HeaderFont() const = 0;
    virtual void SetHeaderFont(const QFont& font) = 0;
};
void InitFormFonts(QWidget* form);

struct TZNFontMetrics {
    int CharWidth; // average of A to Z and a to z
    int Height;
    int ExternalLeading;
    int Descent;
    int Step; // a sixteenth of the height, at least 1
};
TZNFontMetrics GetFontMetrics(const QPainter& canvas);
double GetAvgCharSize(const QFontMetricsF& metrics);

// --- Positions. Controls that follow the width of their panel are in a Qt layout instead ---

void CenterVert(const QWidget* reference, QWidget* movedControl);
void AlignRightTo(QWidget* control, const QWidget* reference);
void StretchRightTo(QWidget* control, const QWidget* reference);

// --- Drawing. The functions get the scale factor from the canvas ---

double ScaleFactor(const QWidget* control);
double ScaleFactor(const QPainter& canvas);
QColor GetGlyphColor(double scaleFactor); // darker at low scales, where lines are thin

// Draws a frame inside the rectangle. `width` is in real pixels.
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
// The status is 0 for green, 1 red, 2 purple, 3 orange, 4 black.
void DrawLed(QPainter& canvas, const QRect& rect, int status);
// Marks where a dragged column would be dropped.
void DrawMarkerLine(QPainter& canvas, const QRect& arrowRect, const QRect& lineRect);

struct TScrollBarParts {
    bool Horizontal = false;
    bool Enabled = true;
    QRect Bar, FirstButton, LastButton, Thumb; // the thumb is empty if nothing can be scrolled
    TZNState FirstState = csNormal, LastState = csNormal, ThumbState = csNormal;
};
void DrawScrollBar(QPainter& canvas, const TScrollBarParts& parts);
