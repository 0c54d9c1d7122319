// The formats of the files that are exported and imported. Settings files store the numbers.
#pragma once

#include <QtGlobal>

enum class TExportTyp : quint8 { CSV, XML, prtxt, XML3 };
