// Excludes tests that make no sense when a program runs the tests of another one under other
// conditions. Excluded tests count neither as passed nor as skipped.
//
//     const TLeftOut leftOut = {"Cursor.ReadsTheFileOnce", "IndexTree.*"};
#pragma once

#include <gtest/gtest.h>

#include <initializer_list> // call it after parsing the command line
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
