#include "base/Digest.h"

#include <gtest/gtest.h>

namespace {

std::string Hex(std::string_view text) {
    TMD5Digest digest;
    MD5String(text, digest);
    return DigestToHex(digest);
}

} // namespace

TEST(Digest, PublishedVectors) {
    EXPECT_EQ(Hex(""), "D41D8CD98F00B204E9800998ECF8427E");
    EXPECT_EQ(Hex("a"), "0CC175B9C0F1B6A831C399E269772661");
    EXPECT_EQ(Hex("message digest"), "F96B697D7CB7938D525A2F31AAF161D0");
    EXPECT_EQ(Hex("ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789"),
              "D174AB98D277D9F5A5611C2C9F419D9F");
    EXPECT_EQ(
        Hex("12345678901234567890123456789012345678901234567890123456789012345678901234567890"),
        "57EDF4A22BE3C955AC49DA2E2107B67A");
}

// The padding changes around 56 and 64 bytes. The result must not depend on the parts.
TEST(Digest, PartsGiveTheDigestOfTheWhole) {
    const std::string text(200, 'x');
    for (std::size_t length : {55, 56, 63, 64, 65, 128, 200}) {
        for (std::size_t part : {1, 7, 64, 65}) {
            TMD5Context context;
            MD5Init(context);
            for (std::size_t pos = 0; pos < length; pos += part) {
                MD5Update(context, text.data() + pos, std::min(part, length - pos));
            }
            TMD5Digest digest;
            MD5Final(digest, context);
            EXPECT_EQ(DigestToHex(digest), Hex({text.data(), length})) << length << "/" << part;
        }
    }
}
