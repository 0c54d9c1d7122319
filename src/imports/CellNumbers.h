// Parse numbers as people and spreadsheets write them. Return std::nullopt for an ambiguous or
// incomplete number, such as "8,7E+06", whose last digits are lost.
#pragma once

#include <QString>

#include <optional>

std::optional<int> ParseWholeNumber(const QString& cell); // "8.700.001", "8700001,0"
// Accepts "36,00 €", "36,-" and "1.234,50". Returns std::nullopt for "1.200", which is ambiguous.
std::optional<double> ParseAmount(const QString& cell);
