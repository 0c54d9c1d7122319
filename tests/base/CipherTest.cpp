#include "base/Cipher.h"

#include <gtest/gtest.h>

#include <array>

namespace {

using Bytes = std::vector<std::uint8_t>;

Bytes FromHex(std::string_view hex) {
    Bytes result;
    for (std::size_t i = 0; i < hex.size(); i += 2) {
        result.push_back(
            static_cast<std::uint8_t>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16)));
    }
    return result;
}

TBlowfishState WithKey(const Bytes& key, const std::uint8_t* iv = nullptr) {
    TBlowfishState state;
    BlowfishInit(state, key.data(), key.size(), iv);
    return state;
}

} // namespace

TEST(Cipher, PublishedVectors) {
    const struct {
        const char *key, *plain, *enciphered;
    } vectors[] = {
        {"0000000000000000", "0000000000000000", "4EF997456198DD78"},
        {"FFFFFFFFFFFFFFFF", "FFFFFFFFFFFFFFFF", "51866FD5B85ECB8A"},
        {"3000000000000000", "1000000000000001", "7D856F9A613063F2"},
        {"0123456789ABCDEF", "1111111111111111", "61F9C3802281B096"},
        {"FEDCBA9876543210", "0123456789ABCDEF", "0ACEAB0FC6A0A28D"},
        {"F0", "FEDCBA9876543210", "F9AD597C49DB005E"},
        {"F0E1D2C3B4A5968778695A4B3C2D1E0F", "FEDCBA9876543210", "93142887EE3BE15C"},
    };
    for (const auto& v : vectors) {
        TBlowfishState state = WithKey(FromHex(v.key));
        Bytes block = FromHex(v.plain);
        BlowfishEncryptBlocks(state, block.data(), block.size());
        EXPECT_EQ(block, FromHex(v.enciphered)) << v.key;
        BlowfishDecryptBlocks(state, block.data(), block.size());
        EXPECT_EQ(block, FromHex(v.plain)) << v.key;
    }
}

TEST(Cipher, PublishedChain) {
    const Bytes iv = FromHex("FEDCBA9876543210");
    TBlowfishState state = WithKey(FromHex("0123456789ABCDEFF0E1D2C3B4A59687"), iv.data());
    const std::string_view text = "7654321 Now is the time for \0\0\0";
    Bytes buffer(32);
    std::copy(text.begin(), text.end(), buffer.begin());
    BlowfishEncryptBlocks(state, buffer.data(), buffer.size());
    EXPECT_EQ(buffer, FromHex("6B77B4D63006DEE605B156E27403979358DEB9E7154616D959F1652BD5FF92CC"));
}

TEST(Cipher, EachBufferIsOneChainAndItsLastIncompleteBlockStaysPlain) {
    TBlowfishState state = WithKey({1, 2, 3});
    const Bytes plain(20, 'x');
    Bytes first = plain, other(32, 'y'), second = plain;
    BlowfishEncryptBlocks(state, first.data(), first.size());
    BlowfishEncryptBlocks(state, other.data(), other.size());
    BlowfishEncryptBlocks(state, second.data(), second.size());
    EXPECT_EQ(first, second);
    EXPECT_FALSE(std::equal(first.begin(), first.begin() + 8, first.begin() + 8));
    EXPECT_EQ(Bytes(first.begin() + 16, first.end()), Bytes(4, 'x'));
    BlowfishDecryptBlocks(state, first.data(), first.size());
    EXPECT_EQ(first, plain);
}
