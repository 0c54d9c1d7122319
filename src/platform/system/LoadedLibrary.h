// A library that stays loaded until the program ends, since its windows and timers may still need
// its code after a call has returned.
#pragma once

#include <QString>

class TLoadedLibrary {
public:
    TLoadedLibrary() = default; // empty
    // Loads a library from its full path. If this fails, logs the reason and stays empty.
    explicit TLoadedLibrary(const QString& fileName);

    explicit operator bool() const { return !fileName_.isEmpty(); }
    bool operator==(const TLoadedLibrary&) const = default;

    QFunctionPointer Resolve(const char* name) const;

private:
    QString fileName_;
};
