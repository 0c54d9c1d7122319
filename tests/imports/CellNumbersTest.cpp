#include "imports/CellNumbers.h"

#include <gtest/gtest.h>

TEST(CellNumbers, AreReadAsPeopleAndSpreadsheetsWriteThem) {
    constexpr auto None = std::nullopt;
    const struct {
        const char* Cell;
        std::optional<int> Whole;
        std::optional<double> Amount;
    } cases[] = {
        {"36", 36, 36},
        {"-3", -3, -3},
        {"8.700.001", 8700001, 8700001},
        {"8'700'001", 8700001, 8700001},
        {"8\u202f700 001", 8700001, 8700001},
        {"8700001,0", 8700001, 8700001},
        {"8.700", 8700, None},
        {"1200.500", None, 1200.5},
        {"1.234,50", None, 1234.5},
        {"1,234.50", None, 1234.5},
        {"36,00", 36, 36},
        {"36,5", None, 36.5},
        {"36,00\u00a0€", None, 36},
        {"€ 36", None, 36},
        {"CHF 36.-", None, 36},
        {"36,-- €", None, 36},
        {"1 200 Kč", None, 1200},
        {"1.200 €", None, None},
        {"8,7E+06", None, None},
        {"12.05.1985", None, None},
        {"1.234.50", None, None},
        {"99999999999", None, 99999999999.0},
        {"2 x 18", None, None},
        {"", None, None},
    };
    for (const auto& [cell, whole, amount] : cases) {
        EXPECT_EQ(ParseWholeNumber(cell), whole) << cell;
        EXPECT_EQ(ParseAmount(cell), amount) << cell;
    }
}
