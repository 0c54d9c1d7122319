// Calls a library of the user for every exported file. The library must export this function:
//
//     extern "C" void ExecuteExportFile(const char* fileName);
//
// The file name is in the system's 8-bit encoding. Only one library is loaded at a time. It stays
// loaded until another one is loaded or the program ends.
#pragma once

#include <QString>

class QWidget;

// Asks the user before a library runs for the first time, since a layout from somebody else may
// name an unknown library. Libraries are recognised by their content, not by their name.
bool ConfirmExportDll(QWidget* owner, const QString& dllFileName);

// Loads the library from its full path. Returns false if it can't be loaded. If it doesn't export
// the function, also shows an error.
bool LoadExportDll(const QString& dllFileName);
void UnloadExportDll();
// Does nothing if no library is loaded. Ignores exceptions of the library.
void CallExportDll(const QString& fileName);
