// For a program that runs the tests of another one once more, under other conditions: names those
// that make no sense there. They count neither as passed nor as skipped.
//
//     const TLeftOut leftOut = {"Cursor.ReadsTheFileOnce", "IndexTree.*"};
#pragma once

#include <gtest/gtest.h>

#include <initializer_list>
#include <string>

struct TLeftOut {
    TLeftOut(std::initializer_list<const char*> patterns) {
        for (const char* pattern : patterns) Patterns() += std::string(":") + pattern;
    }

    static void Apply() { // after the command line is read
        if (Patterns().empty()) return;
        const std::string filter = GTEST_FLAG_GET(filter);
        GTEST_FLAG_SET(filter, filter + (filter.find('-') == filter.npos ? "-" : "") + Patterns());
    }

private:
    static std::string& Patterns() {
        static std::string patterns;
        return patterns;
    }
};
