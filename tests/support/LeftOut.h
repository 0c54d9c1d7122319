// Excludes tests that make no sense when a program runs another program's tests under other
// conditions. They count neither as passed nor as skipped.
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

    static void Apply() { // call it after parsing the command line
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
