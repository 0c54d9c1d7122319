// A library that stays loaded until the program ends, since its windows and timers may outlive any
// call.
#pragma once

#include <QString>

class TLoadedLibrary {
public:
    TLoadedLibrary() = default; // empty
    // Loads a library from its full path. Its symbols stay private. If this fails, the object is
    // empty, and the reason is logged.
    explicit TLoadedLibrary(const QString& fileName);

    explicit operator bool() const { return !fileName_.isEmpty(); }
    bool operator==(const TLoadedLibrary&) const = default;

    QFunctionPointer Resolve(const char* name) const; // nullptr if there is no such function

private:
    QString fileName_;
};
