// Compares texts in the order of the user's language and without regard to case, as grids and lists
// show them.
#pragma once

#include "tables/dataset/KeyPart.h"

TTextOrder UserTextOrder();
bool IsTextBefore(const QString& a, const QString& b);
