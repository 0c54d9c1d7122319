#pragma once

#include <QString>
#include <gmock/gmock.h>

// Matches a QString or QStringList that contains the part. gmock's matchers don't support these.
MATCHER_P(Has, part, "") {
    return arg.contains(QString(part));
}
