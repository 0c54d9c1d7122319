#include "framework/config/FormPlacement.h"

#include "platform/files/IniFile.h"

#include <QGuiApplication>
#include <QScreen>
#include <QWidget>

#include <algorithm>

namespace {

const int Margin = 10;   // from the edge of the screen
const int Overhang = 50; // by which people let windows hang over the sides of the screen
const char AsidePlace[] = "AsidePlace";

enum TWindowState { wsNormal, wsMinimized, wsMaximized };

// The position and size of a window in one direction, in pixels.
struct Span {
    int Start, Size;

    int OverlapWith(Span other) const {
        return std::min(Start + Size, other.Start + other.Size) - std::max(Start, other.Start);
    }
    bool IsMostlyOutside(Span other) const { return OverlapWith(other) < Size / 5.0; }
};

Span FitIntoParentIfOutside(Span form, int parentSize) {
    if (!form.IsMostlyOutside({0, parentSize})) return form;
    return {0, std::min(form.Size, parentSize - 1)};
}

Span FitOntoScreenIfOutside(Span form, Span screen, Span workArea) {
    if (!form.IsMostlyOutside(screen)) return form;
    const bool fits = Margin + form.Size <= workArea.Size;
    return {workArea.Start + Margin, fits ? form.Size : workArea.Size - 2 * Margin};
}

// Returns the screen that shows most of the window, or else the nearest one.
QScreen* ScreenOf(const QRect& place) {
    const auto distance = [&](const QScreen* screen) {
        const QRect area = screen->geometry();
        const QRect visiblePart = area.intersected(place);
        if (!visiblePart.isEmpty()) return -qint64(visiblePart.width()) * visiblePart.height();
        return qint64((area.center() - place.center()).manhattanLength());
    };
    const QList<QScreen*> screens = QGuiApplication::screens();
    return *std::min_element(screens.begin(), screens.end(),
                             [&](auto* a, auto* b) { return distance(a) < distance(b); });
}

bool IsFullyVisible(const QRect& place) {
    QRegion unseen = place;
    for (const QScreen* screen : QGuiApplication::screens()) unseen -= screen->availableGeometry();
    return unseen.isEmpty();
}

} // namespace

void FitOntoScreen(QWidget* window) {
    if (!window->isWindow() || window->isMaximized() || window->isFullScreen()) return;
    const QSize frame = (window->frameSize() - window->size()).expandedTo({0, 0});
    const QRect place(window->pos(), window->size() + frame);
    if (IsFullyVisible(place)) return;

    const QRect room = ScreenOf(place)->availableGeometry();
    const QSize size = place.size().boundedTo(room.size());
    if (size != place.size()) {
        window->setMinimumSize(window->minimumSize().boundedTo(size - frame));
        window->resize(size - frame);
    }
    window->move(std::clamp(place.x(), room.x(), room.x() + room.width() - size.width()),
                 std::clamp(place.y(), room.y(), room.y() + room.height() - size.height()));
}

bool ReadFormPlacement(QWidget* form, const QString& iniFileName) {
    const IniFile ini(iniFileName);
    const auto readEntry = [&](const char* key) {
        const int value = ini.ReadInteger(form->objectName(), key, 0);
        return std::clamp(value, -QWIDGETSIZE_MAX, QWIDGETSIZE_MAX);
    };
    const int width = readEntry("Width"), height = readEntry("Height");
    Span horizontal{readEntry("Left"), width > 0 ? width : form->width()};
    Span vertical{readEntry("Top"), height > 0 ? height : form->height()};
    const QRect stored(horizontal.Start, vertical.Start, horizontal.Size, vertical.Size);

    if (form->isWindow()) {
        const QScreen* screen = ScreenOf(stored);
        const QRect all = screen->geometry(), work = screen->availableGeometry();
        horizontal =
            FitOntoScreenIfOutside(horizontal, {all.x(), all.width()}, {work.x(), work.width()});
        vertical =
            FitOntoScreenIfOutside(vertical, {all.y(), all.height()}, {work.y(), work.height()});
    } else {
        horizontal = FitIntoParentIfOutside(horizontal, form->parentWidget()->width());
        vertical = FitIntoParentIfOutside(vertical, form->parentWidget()->height());
    }
    form->setWindowState(Qt::WindowNoState);
    form->resize(horizontal.Size, vertical.Size);
    form->move(horizontal.Start, vertical.Start);
    FitOntoScreen(form);
    // Not at the bottom: a window that was moved up could cover the main menu.
    return !form->isWindow() || IsFullyVisible(stored.adjusted(Overhang, 0, -Overhang, 0));
}

void MoveFormWithoutSaving(QWidget* form, const QRect& place) {
    form->resize(place.size());
    form->move(place.topLeft());
    form->setProperty(AsidePlace, QRect(form->pos(), form->size()));
}

void WriteFormPlacement(const QWidget* form, const QString& iniFileName) {
    const TWindowState state = form->isMinimized()   ? wsMinimized
                               : form->isMaximized() ? wsMaximized
                                                     : wsNormal;
    QRect place(form->pos(), form->size());
    if (state != wsNormal && !form->normalGeometry().isEmpty()) {
        const QPoint frame = form->geometry().topLeft() - form->pos();
        place = form->normalGeometry().translated(-frame);
    }
    if (form->property(AsidePlace).toRect() == place) return;
    IniFile ini(iniFileName);
    const QString section = form->objectName();
    ini.WriteInteger(section, "Left", place.x());
    ini.WriteInteger(section, "Top", place.y());
    ini.WriteInteger(section, "Width", place.width());
    ini.WriteInteger(section, "Height", place.height());
    ini.WriteInteger(section, "WindowState", state);
    ini.Save();
}
