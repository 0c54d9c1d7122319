// Parse numbers as people and spreadsheets write them into the cells of a list. They return
// std::nullopt if the number is ambiguous or incomplete, such as "8,7E+06", which has lost its last
// digits.
#pragma once

#include <QString>

#include <optional>

std::optional<int> ParseWholeNumber(const QString& cell); // "8.700.001", "8700001,0"
// Accepts "36,00 €", "36,-" and "1.234,50". Returns std::nullopt for "1.200", which may be
// thousands or have three decimals.
std::optional<double> ParseAmount(const QString& cell);
