// Libraries that are loaded while the program runs.
#pragma once

#include <QLibrary>

// Returns ".dll", or the extension that this system uses instead.
inline QString LibraryExtension() {
    return QLibrary::isLibrary("any.dll") ? ".dll" : ".so";
}
