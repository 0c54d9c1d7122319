// Numbers as people and spreadsheets write them into the cells of a list. None where they can't be
// read without doubt, as "8,7E+06", which has lost its last digits.
#pragma once

#include <QString>

#include <optional>

std::optional<int> ParseWholeNumber(const QString& cell); // "8.700.001", "8700001,0"
// "36,00 €", "36,-", "1.234,50". "1.200" is none: thousands, or three decimals.
std::optional<double> ParseAmount(const QString& cell);
