#include "reports/print/OutputSurface.h"

#include "platform/files/Files.h"

#include <algorithm>

namespace {
constexpr double PointsPerInch = 72;
constexpr double TenthsPerInch = 254;
constexpr int PhotoPixelsPerInch = 600;
constexpr auto PhotoKey = "Photo"; // key of a text that marks images read from JPEG files
} // namespace

void TOutputSurface::SetResolution(double pixelsPerInch, double unitsPerInch) {
    pixelsPerInch_ = pixelsPerInch;
    pixelsPerUnit_ = pixelsPerInch / unitsPerInch;
    PixelFaktor = unitsPerInch / TenthsPerInch;
}

QRectF TOutputSurface::ToPixels(const QRect& rect) const {
    return {QPointF(rect.topLeft()) * pixelsPerUnit_, QSizeF(rect.size()) * pixelsPerUnit_};
}

// --- Fonts ---

const QFont& TOutputSurface::GetFont(const TZNFont& font) const {
    for (const auto& [known, drawn] : fonts_) {
        if (known == font) return drawn;
    }
    QFont drawn = font.ToQFont();
    // Sets the size in pixels, so that Qt measures the font alike with and without a painter.
    drawn.setPixelSize(std::max(1, Rounded(font.Size * pixelsPerInch_ / PointsPerInch)));
    drawn.setHintingPreference(QFont::PreferNoHinting);
    // Prevents ligatures, because some PDF readers can't find names that contain them.
    drawn.setStyleStrategy(QFont::StyleStrategy(drawn.styleStrategy() | QFont::PreferNoShaping));
    return fonts_.emplace_back(font, drawn).second;
}

TZNFontMetrics TOutputSurface::Measure(const TZNFont& font) const {
    const QFontMetricsF metrics(GetFont(font));
    const auto units = [this](double pixels) { return Rounded(pixels / pixelsPerUnit_); };
    const int height = units(metrics.height());
    return {.CharWidth = units(GetAvgCharSize(metrics)),
            .Height = height,
            .ExternalLeading = std::max(0, units(metrics.leading())),
            .Descent = units(metrics.descent()),
            .Step = std::max(1, Rounded(height / 16.0))};
}

int TOutputSurface::TextWidth(const QString& text, const TZNFont& font) const {
    return Rounded(QFontMetricsF(GetFont(font)).horizontalAdvance(text) / pixelsPerUnit_);
}

// --- Drawing ---

QPen TOutputSurface::GetPen(int weight, const QColor& color) const {
    return QPen(color, ToPixels(weight), Qt::SolidLine, Qt::FlatCap);
}

void TOutputSurface::DrawText(int left, int right, int baseline, const QString& text,
                              const TZNFont& font, int alignment) {
    Draw([=, this](QPainter& painter) {
        TReportCanvas::DrawText(painter, {ToPixels(left), ToPixels(right - left)},
                                ToPixels(baseline), text, GetFont(font), font.Color, alignment);
    });
}

void TOutputSurface::DrawRule(int left, int right, int y, int weight, const QColor& color) {
    Draw([=, this](QPainter& painter) {
        painter.setPen(GetPen(weight, color));
        painter.drawLine(QLineF(ToPixels(left), ToPixels(y), ToPixels(right), ToPixels(y)));
    });
}

void TOutputSurface::DrawFrame(const QRect& rect) {
    Draw([=, this](QPainter& painter) {
        painter.setPen(GetPen(1, Qt::black));
        painter.drawRect(ToPixels(rect));
    });
}

// Reduces a photo to a printer's resolution, which saves megabytes in PDF files.
const QImage& TOutputSurface::ReducePhoto(const QImage& picture, int printedWidth) {
    const int maxWidth = Rounded(ToPixels(printedWidth) / pixelsPerInch_ * PhotoPixelsPerInch);
    if (picture.text(PhotoKey).isEmpty() || picture.width() <= maxWidth) return picture;
    QImage& photo = photos_[{picture.cacheKey(), maxWidth}];
    if (photo.isNull()) {
        photo = picture.scaledToWidth(std::max(1, maxWidth), Qt::SmoothTransformation);
        photo.setText(PhotoKey, picture.text(PhotoKey));
    }
    return photo;
}

void TOutputSurface::DrawPicture(const QRect& rect, const QImage& original) {
    Draw([=, this, picture = ReducePhoto(original, rect.width())](QPainter& painter) {
        // Compresses photos to an eighth of their size, but keeps punch grids and bar codes sharp.
        painter.setRenderHint(QPainter::LosslessImageRendering, picture.text(PhotoKey).isEmpty());
        painter.drawImage(ToPixels(rect), picture);
    });
}

// --- Pictures ---

QImage LoadPicture(const QString& fileName) {
    const QString path = PathAsOnDisk(fileName);
    if (!QFileInfo(path).isFile()) return {};
    const QByteArray content = ReadWholeFile(path);
    QImage picture = QImage::fromData(content);
    if (picture.isNull()) throw EFileError("Bild konnte nicht geladen werden", path);
    if (content.startsWith("\xFF\xD8")) picture.setText(PhotoKey, "JPEG");
    return picture;
}

int PictureHeight(const QImage& picture, int width) {
    return Rounded(double(picture.height()) * width / picture.width());
}

const QImage& TPictureCache::Get(const QString& fileName) {
    const auto known = pictures_.find(fileName);
    if (known != pictures_.end()) return known->second;
    return pictures_.emplace(fileName, LoadPicture(fileName)).first->second;
}
