// A library that stays in the program until it ends: its windows and timers may outlive any call.
#pragma once

#include <QString>

class TLoadedLibrary {
public:
    TLoadedLibrary() = default; // none
    // By its whole path; its symbols stay its own. One that can't be loaded is none, and why goes
    // to the log.
    explicit TLoadedLibrary(const QString& fileName);

    explicit operator bool() const { return !fileName_.isEmpty(); }
    bool operator==(const TLoadedLibrary&) const = default;

    QFunctionPointer Resolve(const char* name) const; // null when it has no such function

private:
    QString fileName_;
};
