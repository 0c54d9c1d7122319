#include "imports/CellNumbers.h"

#include <QRegularExpression>

namespace {

struct TCellNumber {
    double Value = 0;
    bool HasDecimals = false; // other decimals than zeros
    bool IsAmbiguous = false; // "1.200": thousands or decimals
};

std::optional<TCellNumber> ParseNumber(const QString& cell) {
    if (cell.isEmpty()) return {}; // shortcut, since most cells are empty
    static const QRegularExpression number(
        R"(^([+-]?)(\d{1,3}(?:([.,'’ ])\d{3})(?:\3\d{3})*|\d+)(?:(?!\3)[.,](\d+))?$)");
    const QRegularExpressionMatch match = number.match(cell.simplified());
    if (!match.hasMatch()) return {};
    const QString group = match.captured(3), decimals = match.captured(4);
    const QString whole = match.captured(2).remove(group);
    return TCellNumber{
        .Value = (match.captured(1) + whole + '.' + decimals).toDouble(),
        .HasDecimals = !QString(decimals).remove('0').isEmpty(),
        .IsAmbiguous = (group == "." || group == ",") && decimals.isEmpty() &&
                       match.capturedLength(2) <= 7, // "123.456": only one separator
    };
}

} // namespace

std::optional<int> ParseWholeNumber(const QString& cell) {
    bool isWhole = false;
    const int plain = cell.toInt(&isWhole);
    if (isWhole) return plain;
    const std::optional<TCellNumber> number = ParseNumber(cell);
    if (!number || number->HasDecimals ||
        std::abs(number->Value) > std::numeric_limits<int>::max()) {
        return {};
    }
    return static_cast<int>(number->Value);
}

std::optional<double> ParseAmount(const QString& cell) {
    static const QRegularExpression currency(R"(\p{Sc}|[A-Z]{3}|Euro|Fr\.|Kč|kr)");
    static const QRegularExpression noCents(R"([.,][-–—]+\s*$)");
    const auto number = ParseNumber(QString(cell).remove(currency).remove(noCents));
    return number && !number->IsAmbiguous ? std::optional(number->Value) : std::nullopt;
}
