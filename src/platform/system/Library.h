// Libraries that are loaded while the program runs.
#pragma once

#include <QLibrary>

// ".dll", or what this system has in its place.
inline QString LibraryExtension() {
    return QLibrary::isLibrary("any.dll") ? ".dll" : ".so";
}
