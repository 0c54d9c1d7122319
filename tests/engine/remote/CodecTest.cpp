/*
 * Pins down the bytes that the protocol puts on the wire and checks that malformed ones are
 * refused. A message is a 16-byte signature, its total size in 4 bytes, then a compression byte, a
 * 2-byte code, the 4-byte size of the body, the body and zeros up to a multiple of 8. The Codec
 * tests cover this envelope with compression and encryption, while the Items tests cover what a
 * body is made of: values that each carry a 4-byte length in front. Many expected values are built
 * by hand, so a change that encoder and decoder make together is noticed too.
 */
#include "engine/remote/protocol/Codec.h"
#include "base/Cipher.h"
#include "engine/remote/protocol/Parameters.h"
#include "support/engine/CursorTable.h"

#include <gmock/gmock.h>

using namespace kartei;
using testing::ElementsAre;

namespace {

class Codec : public testing::Test {
protected:
    Codec() { FCodec.PeerVersion = Version(4, 51); }

    // Encrypts the bytes with the cipher itself, as another implementation would.
    static TKarteiBytes Enciphered(TKarteiBytes bytes, std::size_t from) {
        // The key is the MD5 digest of the password, and the cipher starts afresh in each call.
        // Bytes before from stay as they are.
        TMD5Digest key;
        MD5String("leitung", key);
        TBlowfishState state;
        BlowfishInit(state, &key, sizeof key);
        BlowfishEncryptBlocks(state, bytes.data() + from, bytes.size() - from);
        return bytes;
    }

    // FCodec is constructed from FEngine, so FEngine has to be declared first.
    TKarteiEngineManager FEngine;
    TKarteiCodec FCodec{FEngine, "leitung"};
};

struct TUser {
    std::string Name;
    std::uint16_t Limit = 100;
    // One list serves packing and unpacking. A peer older than 4.9 neither gets nor sends Limit,
    // which then keeps its default of 100.
    static auto Items(auto& self) { return ItemsOf(self.Name, Since(Version(4, 9), self.Limit)); }
};

} // namespace

TEST_F(Codec, BytesOfAPing) {
    TKarteiBytes expected(16);
    TMD5Digest signature;
    MD5String("NOMUVP_YLK", signature);
    std::memcpy(expected.data(), &signature, 16);
    // Size 32, compression 0, code 1, body size 0 and five zeros of padding: 16 + 4 + 1 + 2 + 4 =
    // 27, rounded up to 32.
    expected.insert(expected.end(), {32, 0, 0, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    EXPECT_EQ(FCodec.EncodeMessage(1, {}), expected);
}

TEST_F(Codec, CompressionDependsOnTheSizeIfThePeerSupportsIt) {
    // The ones digit of Byte is the level used for this body, the tens digit the sender's setting
    // where the two differ. From peer version 4.11 on, up to 16 bytes go uncompressed, up to 1024
    // use level 1 and larger bodies the set level: with level 6, 16 bytes give 60, 17 give 61 and
    // 1025 give 6. Older peers get the set level even for an empty body.
    const struct {
        TKarteiVersion Peer;
        int Level;
        std::size_t Size;
        int Byte;
    } cases[] = {{45100, 6, 0, 60},   {45100, 6, 16, 60}, {45100, 6, 17, 61}, {45100, 6, 1024, 61},
                 {45100, 6, 1025, 6}, {45100, 1, 16, 10}, {45100, 1, 17, 1},  {45100, 0, 2000, 0},
                 {41100, 9, 17, 91},  {41000, 6, 10, 6},  {0, 6, 0, 6}};
    for (const auto& [peer, level, size, byte] : cases) {
        SCOPED_TRACE(testing::Message() << peer << " " << level << " " << size);
        FCodec.PeerVersion = peer;
        FCodec.Compression = level;
        const TKarteiBytes body(size, 'x');
        const TKarteiBytes sent = byte % 10 ? DeflateBuffer(body, byte % 10) : body;
        const TKarteiBytes bytes = FCodec.EncodeMessage(0x1234, body);

        TKarteiBytes expected = {std::uint8_t(byte),
                                 0x34,
                                 0x12,
                                 std::uint8_t(sent.size()),
                                 std::uint8_t(sent.size() >> 8),
                                 0,
                                 0};
        expected.insert(expected.end(), sent.begin(), sent.end());
        while ((20 + expected.size()) % 8) expected.push_back(0);
        EXPECT_EQ(TKarteiBytes(bytes.begin() + 20, bytes.end()), expected);
        // The size in the frame covers the whole message, including frame and padding.
        EXPECT_EQ(LoadValue<int>(&bytes[16]), std::ssize(bytes));

        const TKarteiMessage message = FCodec.DecodeMessage(bytes);
        EXPECT_EQ(message.Code, 0x1234);
        // The receiver learns the sender's setting even from a body that was sent uncompressed, as
        // with 60.
        EXPECT_EQ(message.Compression, level);
        EXPECT_EQ(message.Body.RemainingSize(), size);
    }
}

TEST_F(Codec, EnciphersAllButTheFrameAndTheLastFourBytes) {
    // The end of the body is also the end of the message.
    const TKarteiBytes body = TKarteiPacker(0).Pack("Altdorfer").Body();
    // Length and text take 4 + 9 bytes, which with the 27 before them make 40, so no padding
    // follows. Of the 20 bytes after the frame the cipher covers two blocks of 8 and leaves the
    // last 4 readable.
    const TKarteiBytes plain = FCodec.EncodeMessage(5, body);
    FCodec.Encrypted = true;
    for (int i = 0; i < 2; ++i) { // each message is encrypted independently
        const TKarteiBytes bytes = FCodec.EncodeMessage(5, body);
        EXPECT_EQ(bytes, Enciphered(plain, 20));
        EXPECT_EQ(std::string(bytes.end() - 4, bytes.end()), "rfer");
        EXPECT_EQ(FCodec.DecodeMessage(bytes).Body.Get<std::string>(), "Altdorfer");
    }
}

TEST_F(Codec, Credentials) {
    // Credentials are enciphered from the first byte although Encrypted is off. Each text has a
    // single length byte: 1 + 3 + 1 + 6 = 11, padded to 16.
    EXPECT_EQ(FCodec.EncodeCredentials({"Eva", "geheim"}),
              Enciphered({3, 'E', 'v', 'a', 6, 'g', 'e', 'h', 'e', 'i', 'm', 0, 0, 0, 0, 0}, 0));
    const TKarteiBytes block = FCodec.EncodeCredentials({std::string(300, 'u'), "p"});
    // The block is sized for the uncut name, 1 + 300 + 1 + 1 = 303 rounded up to 304, but the name
    // itself is cut to the 255 that its length byte can express.
    EXPECT_EQ(block.size(), 304u);
    EXPECT_EQ(FCodec.DecodeCredentials(block).UserName, std::string(255, 'u'));
    EXPECT_EQ(FCodec.DecodeCredentials(block).Password, "p");
    // Nothing at all, a missing password and a password shorter than its length: the name is given
    // up as well, even where it is complete.
    for (const TKarteiBytes& cut : {TKarteiBytes(), {3, 'E', 'v', 'a'}, {1, 'E', 2, 'x'}})
        EXPECT_EQ(FCodec.DecodeCredentials(cut).UserName, "");
}

TEST(Items, BytesOfEachKind) {
    const auto bytes = [](TKarteiVersion peer, const auto&... values) {
        return TKarteiPacker(peer).Pack(values...).Body();
    };
    EXPECT_THAT(bytes(0, true, std::uint16_t{258}, ""),
                ElementsAre(1, 0, 0, 0, 1, 2, 0, 0, 0, 2, 1, 0, 0, 0, 0));
    // A list is its count followed by its elements, and a sized block is its size followed by the
    // bytes as one item.
    EXPECT_EQ(bytes(0, std::vector<std::string>{"a", "bc"}), bytes(0, 2, "a", "bc"));
    EXPECT_EQ(bytes(0, SizedBlock(TKarteiBytes{'a', 'b'})), bytes(0, 2, "ab"));
    EXPECT_EQ(bytes(40800, TUser{"Eva", 5}), bytes(0, "Eva"));
    EXPECT_EQ(bytes(40900, TUser{"Eva", 5}), bytes(0, "Eva", std::uint16_t{5}));
    EXPECT_EQ(TKarteiUnpacker(bytes(0, "Eva"), 40800).Get<TUser>().Limit, 100);
    EXPECT_EQ(TKarteiUnpacker(bytes(40900, TUser{"Eva", 5}), 40900).Get<TUser>().Limit, 5);
}

TEST(Items, WrongLengthsAreRefused) {
    // An int needs a length of exactly 4 with all its bytes present. The lengths tried include 3,
    // 5, -1 and the largest int, and a refused item leaves the variable untouched.
    for (const TKarteiBytes& body : {TKarteiBytes(),
                                     {4, 0, 0},
                                     {4, 0, 0, 0, 1, 1, 1},
                                     {3, 0, 0, 0, 1, 1, 1, 1},
                                     {5, 0, 0, 0, 1, 1, 1, 1, 1},
                                     {255, 255, 255, 255, 1, 1, 1, 1},
                                     {255, 255, 255, 127, 1}}) {
        int value = 7;
        EXPECT_EQ(EngineErrorOf([&] { TKarteiUnpacker(body, 0).Unpack(value); }),
                  KARTEI_UNCOMPRESS);
        EXPECT_EQ(value, 7);
    }
    for (const int count : {-1, 3, INT32_MAX}) {
        // Each check reads from a copy, because unpacking moves the position. None of the counts
        // fits the single item of two bytes behind it.
        const TKarteiUnpacker in(TKarteiPacker(0).Pack(count, "ab").Body(), 0);
        std::vector<std::string> list;
        std::string text;
        EXPECT_EQ(EngineErrorOf([&] { TKarteiUnpacker(in).Unpack(list); }), KARTEI_UNCOMPRESS);
        EXPECT_EQ(EngineErrorOf([&] { TKarteiUnpacker(in).Unpack(SizedBlock(text)); }),
                  KARTEI_UNCOMPRESS);
    }
}

TEST(Items, Parameters) {
    TKarteiParamRecord params;
    params.Fields = {{.DataType = dtBlob, .DataSize = 8, .Offset = 5},
                     {.DataType = dtInteger, .DataSize = 4, .Offset = 0},
                     {.DataType = dtBlob, .DataSize = 8, .Offset = 14}};
    // Each slot is a null flag and the data, placed by Offset. Nr 42 sits at 0, the first blob at
    // 5 with length 3 and blob number 2, counted from 1, and the null blob at 14.
    params.Data = {1, 42, 0, 0, 0, 1, 3, 0, 0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    params.Blobs = {{9}, {'a', 'b', 'c'}};
    TKarteiPacker out(0);
    PackParameters(out, params);
    const auto sent = [&](const TKarteiBytes& firstSlot) {
        // Slots travel in the order of the fields, each blob with its content behind it and its
        // number cleared. The unused blob {9} is not sent.
        return TKarteiPacker(0)
            .Pack(std::uint16_t{3}, params.Fields[0], params.Fields[1], params.Fields[2], firstSlot,
                  "abc", TKarteiBytes{1, 42, 0, 0, 0}, TKarteiBytes(9), "")
            .Body();
    };
    EXPECT_EQ(out.Body(), sent({1, 3, 0, 0, 0, 0, 0, 0, 0}));

    // The item contains a pointer of the client, which must be ignored.
    TKarteiUnpacker in(sent({1, 3, 0, 0, 0, 0xEF, 0xBE, 0xAD, 0xDE}), 0);
    const TKarteiParamRecord read = UnpackParameters(in);
    // The slots are laid out anew in field order, at 0, 9 and 14, and the one blob with content
    // becomes number 1.
    EXPECT_EQ(read.Data,
              (TKarteiBytes{1, 3, 0, 0, 0, 1, 0, 0, 0, 1, 42, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}));
    EXPECT_EQ(+read.Fields[1].Offset, 9);
    EXPECT_THAT(read.Blobs, ElementsAre(ElementsAre('a', 'b', 'c')));

    const auto errorOf = [](const TKarteiBytes& body) {
        TKarteiUnpacker bad(body, 0);
        return EngineErrorOf([&] { UnpackParameters(bad); });
    };
    // The slot announces 4 bytes but the blob has 3.
    EXPECT_EQ(errorOf(sent({1, 4, 0, 0, 0, 0, 0, 0, 0})), KARTEI_UNCOMPRESS);
    // 1024 fields are still allowed and fail just because their definitions are absent; 1025 are
    // refused by the number itself.
    EXPECT_EQ(errorOf(TKarteiPacker(0).Pack(std::uint16_t{1024}).Body()), KARTEI_UNCOMPRESS);
    EXPECT_EQ(errorOf(TKarteiPacker(0).Pack(std::uint16_t{1025}).Body()), KARTEI_REMOTEINVREQUEST);
    // The slot has the matching 5001 bytes, so the refusal is about the size of the field.
    const TKarteiFieldDefinition huge = {.DataType = dtFloat, .DataSize = 5000};
    EXPECT_EQ(errorOf(TKarteiPacker(0).Pack(std::uint16_t{1}, huge, TKarteiBytes(5001)).Body()),
              KARTEI_REMOTEINVREQUEST);
}
