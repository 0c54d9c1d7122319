#include "engine/support/TableCipher.h"

#include "base/Cipher.h"

namespace kartei {

namespace {

class TBlowfishCipher final : public TKarteiCipher {
public:
    explicit TBlowfishCipher(const TMD5Digest& key) { BlowfishInit(FState, &key, sizeof key); }

    void Encrypt(void* buffer, std::size_t size) override {
        BlowfishEncryptBlocks(FState, buffer, size);
    }
    void Decrypt(void* buffer, std::size_t size) override {
        BlowfishDecryptBlocks(FState, buffer, size);
    }

private:
    TBlowfishState FState;
};

} // namespace

std::unique_ptr<TKarteiCipher> MakeBlowfishCipher(const TMD5Digest& key) {
    return std::make_unique<TBlowfishCipher>(key);
}

} // namespace kartei
