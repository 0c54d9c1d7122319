#include "framework/work/WindowRegistry.h"

#include "base/Errors.h"

#include <QHash>

namespace {

struct TRegistered {
    std::type_index Type = typeid(void);
    TWindowFactory Create;
};

QHash<QString, TRegistered>& Registry() {
    static QHash<QString, TRegistered> registry;
    return registry;
}

} // namespace

void RegisterWindow(const QString& className, std::type_index type, TWindowFactory create) {
    Registry().insert(className, {type, std::move(create)});
}

bool IsWindowRegistered(const QString& className) {
    return Registry().value(className).Create != nullptr;
}

QStringList RegisteredWindows() {
    QStringList names = Registry().keys();
    names.removeIf([](const QString& name) { return !IsWindowRegistered(name); });
    names.sort();
    return names;
}

TZNForm* CreateRegisteredWindow(const QString& className, QWidget* owner, const TWindowArgs& args) {
    const TRegistered registered = Registry().value(className);
    if (!registered.Create) throw EError("No window is registered as " + className.toStdString());
    return registered.Create(owner, args);
}

bool IsWindowOfClass(const QWidget* form, const QString& className) {
    return form && Registry().value(className).Type == typeid(*form);
}
