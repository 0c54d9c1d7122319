// The file formats for export and import. Settings files store the numbers.
#pragma once

#include <QtGlobal>

enum class TExportTyp : quint8 { CSV, XML, prtxt, XML3 };
