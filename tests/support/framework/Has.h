#pragma once

#include <QString>
#include <gmock/gmock.h>

// Matches a QString that contains the text `part`, or a QStringList that has it as an element.
// gmock's HasSubstr() doesn't accept a QString.
MATCHER_P(Has, part, "") {
    return arg.contains(QString(part));
}
