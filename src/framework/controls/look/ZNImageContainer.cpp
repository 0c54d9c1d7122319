#include "framework/controls/look/ZNImageContainer.h"

#include "framework/controls/ZNControlsBase.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

#include <QIconEngine>
#include <QPixmapCache>

namespace {

constexpr double LargeFrom = 1.4;

QString IconFolder() {
    return ProgramFolder() + "icons/";
}

// Returns the name of a picture without folder and extension, or an empty text if there is none.
QString PictureName(const QString& list, int index) {
    static const IniFile lists(IconFolder() + "lists.ini");
    return lists.ReadString(list, QString::number(index));
}

void DrawPlaceholder(QPainter& canvas, const QRectF& box) {
    canvas.save();
    canvas.setRenderHint(QPainter::Antialiasing);
    canvas.setPen(QPen(Look::DisabledText, 1));
    const QRectF r = box.adjusted(1.5, 1.5, -1.5, -1.5);
    canvas.drawRect(r);
    canvas.drawLine(r.topLeft(), r.bottomRight());
    canvas.drawLine(r.topRight(), r.bottomLeft());
    canvas.restore();
}

// --- The drawn pictures ---
//
// A sheet contains all pictures of one height, one below the other. Each is at the left of a row
// that is twice as wide as high (tools/draw-icons).

int SheetRowOf(const QString& name) {
    static const QList<QByteArray> names = [] {
        QFile file(IconFolder() + "names.txt");
        return file.open(QIODevice::ReadOnly) ? file.readAll().split('\n') : QList<QByteArray>();
    }();
    return name.isEmpty() ? -1 : static_cast<int>(names.indexOf(name.toUtf8()));
}

// Returns the sheet with the smallest pictures of at least this height, or else the largest ones.
const QImage& SheetFor(int height) {
    static const std::map<int, QString> files = [] {
        std::map<int, QString> result;
        for (const QFileInfo& file : QDir(IconFolder()).entryInfoList({"*.png"})) {
            if (const int drawn = file.baseName().toInt()) result[drawn] = file.filePath();
        }
        return result;
    }();
    static std::map<int, QImage> sheets;
    static const QImage none;
    if (files.empty()) return none;
    auto file = files.lower_bound(height);
    if (file == files.end()) --file;
    QImage& sheet = sheets[file->first];
    if (sheet.isNull()) sheet.load(file->second);
    return sheet;
}

// Returns the picture in real screen pixels. It is empty if the picture is missing.
QPixmap RenderPicture(const QString& name, QSize size, double scale) {
    const QSize pixels = (QSizeF(size) * scale).toSize();
    const QString key = QString("icon/%1/%2x%3").arg(name).arg(pixels.width()).arg(pixels.height());
    QPixmap picture;
    if (QPixmapCache::find(key, &picture)) return picture;

    const int row = SheetRowOf(name);
    const QImage& sheet = SheetFor(pixels.height());
    const int height = sheet.width() / 2;
    if (row < 0 || height == 0) return {};
    const int width = height * pixels.width() / pixels.height();
    QImage drawn = sheet.copy(0, row * height, width, height);
    if (drawn.size() != pixels) {
        drawn = drawn.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    }
    picture = QPixmap::fromImage(drawn);
    picture.setDevicePixelRatio(scale);
    QPixmapCache::insert(key, picture);
    return picture;
}

// Draws an image of a TZNImageList for a QIcon, so that it is also sharp in Qt's own views.
class TListIconEngine : public QIconEngine {
public:
    TListIconEngine(const TZNImageList& list, int index) : list_(list), index_(index) {}

    void paint(QPainter* canvas, const QRect& rect, QIcon::Mode mode, QIcon::State) override {
        list_.Draw(*canvas, rect, index_, mode == QIcon::Disabled ? DisabledOpacity : 1);
    }
    QSize actualSize(const QSize&, QIcon::Mode, QIcon::State) override { return list_.Size; }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override {
        return scaledPixmap(size, mode, state, 1);
    }
    // `size` is in real pixels.
    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State state,
                         qreal scale) override {
        QPixmap picture(size);
        picture.setDevicePixelRatio(scale);
        picture.fill(Qt::transparent);
        QPainter canvas(&picture);
        paint(&canvas, QRect(QPoint(), (QSizeF(size) / scale).toSize()), mode, state);
        return picture;
    }
    QIconEngine* clone() const override { return new TListIconEngine(list_, index_); }

private:
    const TZNImageList& list_; // lives as long as the program
    const int index_;
};

} // namespace

TZNImageList::TZNImageList(const char* name, QSize size, bool hasTwin)
    : Name(name), Size(size), IsLarge(false), twin_(hasTwin ? new TZNImageList(this) : nullptr) {}

TZNImageList::TZNImageList(const TZNImageList* normal)
    : Name(normal->Name + "Large"), Size(normal->Size), IsLarge(true), normal_(normal) {}

bool TZNImageList::HasImage(int index) const {
    return !PictureName(Normal()->Name, index).isEmpty();
}

void TZNImageList::Draw(QPainter& canvas, const QRect& rect, int index, double opacity) const {
    if (index < 0) return;
    QRectF place(QPointF(), Size);
    place.moveCenter(QRectF(rect).center());
    const double scale = ScaleFactor(canvas);
    const double previousOpacity = canvas.opacity();
    canvas.setOpacity(previousOpacity * opacity);
    const QPixmap picture = RenderPicture(PictureName(Normal()->Name, index), Size, scale);
    if (picture.isNull()) {
        DrawPlaceholder(canvas, place);
    } else {
        // Begins at a whole pixel, so that the picture isn't blurred.
        const auto roundToPixel = [&](double length) { return std::round(length * scale) / scale; };
        canvas.drawPixmap(QPointF(roundToPixel(place.x()), roundToPixel(place.y())), picture);
    }
    canvas.setOpacity(previousOpacity);
}

QIcon TZNImageList::Icon(int index) const {
    return QIcon(new TListIconEngine(*this, index));
}

const TZNImageList* TZNImageModul::SwitchImageList(const QWidget* form, const TZNImageList* list) {
    return SwitchImageList(ScaleFactor(form), list);
}

const TZNImageList* TZNImageModul::SwitchImageList(double scaleFactor, const TZNImageList* list) {
    if (!list) return nullptr;
    if (scaleFactor <= LargeFrom) return list->Normal();
    return list->Large() ? list->Large() : list;
}

const TZNImageModul& ImageModul() {
    static const TZNImageModul modul;
    return modul;
}
