// The main function of tests that need no Qt.

#include "support/LeftOut.h"

#include <gmock/gmock.h>

int main(int argc, char** argv) {
    testing::InitGoogleMock(&argc, argv);
    TLeftOut::Apply();
    return RUN_ALL_TESTS();
}
