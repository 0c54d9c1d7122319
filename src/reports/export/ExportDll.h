// Calls a library of the user for every exported file. The library must export this function:
//
//     extern "C" void ExecuteExportFile(const char* fileName);
//
// The file name is in the system's 8-bit encoding. The library stays loaded until another one is
// loaded or the program ends.
#pragma once

#include <QString>

class QWidget;

// Asks whether the user trusts the library, since a layout from somebody else may name any library.
// Asks again only if the library has changed.
bool ConfirmExportDll(QWidget* owner, const QString& dllFileName);

// Returns false if the library can't be loaded or doesn't export the function.
bool LoadExportDll(const QString& dllFileName);
void UnloadExportDll();
// Does nothing if no library is loaded. Ignores exceptions of the library.
void CallExportDll(const QString& fileName);
