// What pages of reports and labels are drawn on: paper or a PDF file.
//
// Composers count in whole units of the surface, rightward and downward from the upper left corner
// of what it can print on. Only the surface knows its pixels.
#pragma once

#include "framework/basics/FontText.h"
#include "framework/controls/ZNControlsBase.h"
#include "reports/model/Rounded.h"
#include "reports/window/ReportCanvas.h"

#include <deque>
#include <functional>
#include <map>

class TOutputSurface {
public:
    virtual ~TOutputSurface() = default;
    TOutputSurface(const TOutputSurface&) = delete;

    // --- The sheet, in tenths of a millimetre ---
    QSize Paper;
    QRect Printable;

    double PixelFaktor = 1; // units in a tenth of a millimetre
    int ToUnits(int tenths) const { return Rounded(tenths * PixelFaktor); }

    // --- Drawing ---

    virtual void NewPage() = 0; // also for the first one

    // May be carried out later, and more than once: it holds copies, or what outlives the surface.
    using TDrawing = std::function<void(QPainter& painter)>;
    virtual void Draw(TDrawing drawing) = 0;

    // Cut off at both ends; format as that of a column.
    void DrawText(int left, int right, int baseline, const QString& text, const TZNFont& font,
                  int format = 0);
    void DrawRule(int left, int right, int y, int weight, const QColor& color);
    void DrawFrame(const QRect& rect);
    // Stretched. In a PDF file what LoadPicture has read from a JPEG file is one again, with no
    // more pixels than paper can show.
    void DrawPicture(const QRect& rect, const QImage& picture);

    // --- Measuring ---

    virtual TZNFontMetrics Measure(const TZNFont& font) const;
    int TextWidth(const QString& text, const TZNFont& font) const;

    // --- For drawings ---

    double ToPixels(double units) const { return units * pixelsPerUnit_; }
    QRectF ToPixels(const QRect& rect) const;
    const QFont& GetFont(const TZNFont& font) const;
    QPen GetPen(int weight, const QColor& color) const;

protected:
    TOutputSurface() = default;
    void SetResolution(double pixelsPerInch, double unitsPerInch);

private:
    const QImage& ReducePhoto(const QImage& picture, int width);

    double pixelsPerInch_ = 1;
    double pixelsPerUnit_ = 1;
    mutable std::deque<std::pair<TZNFont, QFont>> fonts_; // a layout has a handful
    std::map<std::pair<qint64, int>, QImage> photos_;     // by picture and width
};

// A null image for a file that isn't there; raises EFileError for one that is no picture.
QImage LoadPicture(const QString& fileName);
int PictureHeight(const QImage& picture, int width); // in the unit of the width

// The pictures of a layout, each read once; a PDF file then holds each once, too.
class TPictureCache {
public:
    const QImage& Get(const QString& fileName);

private:
    std::map<QString, QImage> pictures_;
};
