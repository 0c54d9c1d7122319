// Paper or a PDF file, on which pages of reports and labels are drawn. Coordinates are in units of
// the surface, from the upper left corner of its printable area.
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

    double PixelFaktor = 1; // units per tenth of a millimetre
    int ToUnits(int tenths) const { return Rounded(tenths * PixelFaktor); }

    // --- Drawing ---

    virtual void NewPage() = 0; // also for the first one

    // A drawing may be run later, and more than once. Capture only copies and objects that outlive
    // the surface.
    using TDrawing = std::function<void(QPainter& painter)>;
    virtual void Draw(TDrawing drawing) = 0;

    // Cuts the text off at `left` and `right`. alignment: 0 left, 1 centred, 2 right.
    void DrawText(int left, int right, int baseline, const QString& text, const TZNFont& font,
                  int alignment = 0);
    void DrawRule(int left, int right, int y, int weight, const QColor& color);
    void DrawFrame(const QRect& rect);
    // Stretches the picture to the rectangle. Reduces photos from JPEG files to a printer's
    // resolution.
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
    const QImage& ReducePhoto(const QImage& picture, int printedWidth);

    double pixelsPerInch_ = 1;
    double pixelsPerUnit_ = 1;
    // The fonts of the layout, each with the font used for drawing.
    mutable std::deque<std::pair<TZNFont, QFont>> fonts_;
    std::map<std::pair<qint64, int>, QImage> photos_; // by picture and width
};

// Returns a null image if the file doesn't exist. Throws EFileError if it isn't a picture.
QImage LoadPicture(const QString& fileName);
int PictureHeight(const QImage& picture, int width); // in the unit of the width

// Loads each picture only once, so that a PDF file contains it only once.
class TPictureCache {
public:
    const QImage& Get(const QString& fileName);

private:
    std::map<QString, QImage> pictures_;
};
