// The user's own library that gets every exported file. It has one entry:
//
//     extern "C" void ExecuteExportFile(const char* fileName);
//
// The name is in the system's 8-bit encoding. One library is loaded at a time, until the program
// ends.
#pragma once

#include <QString>

class QWidget;

// Asks before a library runs that this user has never agreed to: a layout from elsewhere may name
// one. It is known by its content.
bool ConfirmExportDll(QWidget* owner, const QString& dllFileName);

// By its whole path. A library without the entry is named in an error box.
bool LoadExportDll(const QString& dllFileName);
void UnloadExportDll();
// Nothing without a library. What goes wrong in it is its own business.
void CallExportDll(const QString& fileName);
