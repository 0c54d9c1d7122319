#include "framework/basics/ErrorBox.h"

#include <QDebug>

namespace {
std::function<void(const QString&)>& Box() {
    static std::function<void(const QString&)> box;
    return box;
}
} // namespace

void SetErrorBox(std::function<void(const QString& text)> box) {
    Box() = std::move(box);
}

void ShowErrorBox(const QString& text) {
    if (const auto box = Box()) {
        box(text);
    } else {
        qWarning().noquote() << text;
    }
}
