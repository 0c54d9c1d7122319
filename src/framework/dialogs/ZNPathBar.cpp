/*
 * Draws a path as clickable parts while the edit has no focus, and works as a normal text edit
 * while it has. Both modes share path_: a click on a part sets it directly, and typed text
 * replaces it only after CheckText() has found the folder. Painting and mouse handling each
 * compute the parts anew from path_ and the present width, so no rectangles have to be kept up to
 * date.
 */
#include "framework/dialogs/ZNPathBar.h"

#include "framework/basics/AllgemeinFiles.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/EnterKey.h"
#include "platform/files/Files.h"

#include <QDir>

namespace {
constexpr int FolderImage = 1;
constexpr int ImageWidth = 20; // includes the space beside the image
constexpr int Inset = 3;       // space at both sides of a text
constexpr int ArrowWidth = 12;
} // namespace

TZNPathBar::TZNPathBar(QWidget* parent) : TZNTextEdit(parent) {
    setFocusPolicy(Qt::TabFocus); // a click on a part must not start typing
    // Without tracking, the mouse would report moves only while a button is pressed, and no part
    // would light up.
    setMouseTracking(true);
    OnKeyDown = [this](QKeyEvent* e, bool& handled) {
        // Keeps Enter from the dialog, because here it only ends the typing of a path.
        handled = IsEnter(*e);
        if (handled) focusNextChild();
    };
}

void TZNPathBar::SetPath(const QString& path) {
    // The slash at the end is required by PathPartsWithRects(), which looks for the end of each
    // part there.
    path_ = WithSlash(path);
    ShowValue();
    update();
}

// --- Typing ---

void TZNPathBar::ShowValue() {
    ShowValueText(ToSystemPath(path_));
}

QString TZNPathBar::TypedPath() const {
    // A relative text is resolved against the present path: with "/data/", typing "Lauf" gives
    // "/data/Lauf/".
    return QDir(path_).absoluteFilePath(WithSlash(text()));
}

bool TZNPathBar::CheckText() {
    const QString typed = TypedPath();
    if (!IsFolder(typed)) return false;
    // cleanPath() resolves ".." and drops the final slash, so the slash must be added afterwards.
    path_ = WithSlash(QDir::cleanPath(PathAsOnDisk(typed)));
    return true;
}

QString TZNPathBar::InvalidTextMessage() const {
    return MLText(MissingFolderText(TypedPath()));
}

bool TZNPathBar::AcceptInput() {
    // CheckText() can change path_ while the input is accepted, so the former path is kept for
    // comparison. OnSelect is called only if the folder is really another one.
    const QString before = path_;
    if (!TZNTextEdit::AcceptInput()) return false;
    ShowValue();
    if (path_ != before) OnSelect();
    return true;
}

// --- The parts ---

std::vector<TZNPathBar::TPart> TZNPathBar::PathPartsWithRects() const {
    std::vector<TPart> parts;
    // The first slashes belong to the disk or to the name of another computer.
    qsizetype begin = 0;
    while (begin < path_.size() && path_[begin] == '/') ++begin;
    // "/data/Lauf/" gives the parts "/", "data" and "Lauf" with the paths "/", "/data/" and
    // "/data/Lauf/". "//server/share/" starts with the single part "//server".
    if (begin == 1) parts.push_back({ToSystemPath("/"), "/", {}});
    const QString computer = begin == 2 ? ToSystemPath("//") : QString();
    while (begin < path_.size()) {
        // Always finds a slash, because path_ ends with one. Without it, `end` would be -1 and the
        // loop would start over forever.
        const qsizetype end = path_.indexOf('/', begin);
        const QString name = path_.mid(begin, end - begin);
        parts.push_back({parts.empty() ? computer + name : name, path_.left(end + 1), {}});
        begin = end + 1;
    }

    // If there isn't enough room for all parts, only the last ones are shown.
    const auto width = [this](const TPart& part) {
        return fontMetrics().horizontalAdvance(part.Text) + 2 * Inset + ArrowWidth;
    };
    // Goes back from the last part while there is room. With 200 pixels and parts of 90, 80 and 60
    // counted from the end, 110 and then 30 remain; the third part no longer fits.
    int room = this->width() - ImageWidth;
    auto first = parts.end();
    while (first != parts.begin() && (room -= width(*(first - 1))) >= 0) --first;
    // The last part is shown even if it is too wide.
    if (first == parts.end() && !parts.empty()) --first;
    int left = ImageWidth;
    for (; first != parts.end(); ++first) {
        first->Rect = QRect(left, 1, width(*first), height() - 2);
        left += width(*first);
    }
    return parts;
}

// The result points into `parts`, so the caller must keep that vector while using it. Parts
// without room have an empty rectangle and are never found.
const TZNPathBar::TPart* TZNPathBar::PartAt(QPoint place, const std::vector<TPart>& parts) const {
    const auto found = std::find_if(parts.begin(), parts.end(),
                                    [&](const TPart& part) { return part.Rect.contains(place); });
    return found == parts.end() ? nullptr : &*found;
}

void TZNPathBar::PaintEvent(QPaintEvent* e) {
    if (hasFocus()) return TZNTextEdit::PaintEvent(e);
    QPainter canvas(this);
    DrawBackground(canvas);
    ImageModul().imlEditButtons.Draw(canvas, QRect(0, 0, ImageWidth, height()), FolderImage);
    for (const TPart& part : PathPartsWithRects()) {
        if (part.Rect.isEmpty()) continue;
        const QRect text = part.Rect.adjusted(0, 0, -ArrowWidth, 0);
        if (part.Path == hoveredPath_) FillButtonState(canvas, text, csHot);
        canvas.setPen(palette().color(QPalette::Text));
        canvas.drawText(text, Qt::AlignCenter | Qt::TextSingleLine, part.Text);
        // The shown folder is the last part and has no arrow behind it.
        if (part.Path == path_) continue;
        DrawArrow(canvas, QRect(text.right() + 1, 0, ArrowWidth, height()), isEnabled(),
                  SmallArrowSize, adRight);
    }
}

// --- The mouse ---

void TZNPathBar::MousePressEvent(QMouseEvent* e) {
    if (hasFocus()) return TZNTextEdit::MousePressEvent(e);
    const std::vector<TPart> parts = PathPartsWithRects();
    if (const TPart* part = PartAt(e->position().toPoint(), parts)) {
        // The part belongs to a local copy, so its path stays valid while SetPath() changes path_.
        SetPath(part->Path);
        OnSelect();
    } else {
        // The focus policy ignores clicks, so a click beside the parts has to set the focus itself
        // to start typing.
        setFocus();
        selectAll();
    }
}

void TZNPathBar::MouseMoveEvent(QMouseEvent* e) {
    if (hasFocus()) return TZNTextEdit::MouseMoveEvent(e);
    const std::vector<TPart> parts = PathPartsWithRects();
    const TPart* part = PartAt(e->position().toPoint(), parts);
    SetHoveredPath(part ? part->Path : QString());
    setCursor(part ? Qt::ArrowCursor : Qt::IBeamCursor);
}

void TZNPathBar::LeaveEvent(QEvent* e) {
    TZNTextEdit::LeaveEvent(e);
    SetHoveredPath({});
}

void TZNPathBar::SetHoveredPath(const QString& path) {
    // Repaints only if the mouse has reached another part, not at each move.
    if (std::exchange(hoveredPath_, path) != path) update();
}
