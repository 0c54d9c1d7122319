#pragma once

#include <QString>
#include <gmock/gmock.h>

// Of a text or a list of texts, which gmock's own matchers don't know.
MATCHER_P(Has, part, "") {
    return arg.contains(QString(part));
}
