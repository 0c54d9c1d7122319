#pragma once

#include <QString>
#include <gmock/gmock.h>

// Matches a QString or QStringList that contains the part, unlike gmock's matchers.
MATCHER_P(Has, part, "") {
    return arg.contains(QString(part));
}
