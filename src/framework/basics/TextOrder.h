// Compares texts in the order of the user's language, without regard to case.
#pragma once

#include "tables/dataset/KeyPart.h"

TTextOrder UserTextOrder();
bool IsTextBefore(const QString& a, const QString& b);
