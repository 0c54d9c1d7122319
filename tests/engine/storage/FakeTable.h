// A minimal table for tests of its files: without locks or other users, and with a single password.
#pragma once

#include "base/Cipher.h"
#include "engine/storage/TableContext.h"
#include "engine/support/errors/EngineError.h"
#include "support/engine/EngineErrorOf.h"

namespace kartei {

// Answers what the table's files ask of their table from fields that tests set directly, and
// encrypts bytes with a key made from Password. CheckValue, VerifyDigest, Encrypt and Decrypt all
// go through SetKey, so they follow a change of Password between two calls. The check value is the
// MD5 digest of the password, encrypted with the key from that same digest; a wrong password
// yields another value and ends in KARTEI_NOTSUFFTABLERIGHTS.
class FakeTable final : public TKarteiTableContext {
public:
    std::string Password = "geheim";
    bool Transaction = false;
    bool Written = false;

    std::string ProperTableName() const override { return "Teiln"; }
    std::string ProperDatabaseName() const override { return "WK"; }
    bool InTransaction() const override { return Transaction; }
    bool StrictChangeDetection() const override { return false; }
    bool ForceBufferFlush() const override { return false; }
    bool WrittenTo() const override { return Written; }
    void SetWrittenTo(bool value) override { Written = value; }
    void PrepareUnjournaledWrite() override {}

    // Returns the value in the header of a table with this password.
    TMD5Digest CheckValue() {
        TMD5Digest digest;
        MD5String(Password, digest);
        Encrypt(&digest, sizeof digest);
        return digest;
    }
    void VerifyDigest(const TMD5Digest& value) override {
        if (value != CheckValue()) RaiseError(KARTEI_NOTSUFFTABLERIGHTS);
    }
    void Encrypt(void* buffer, std::size_t size) override {
        SetKey();
        BlowfishEncryptBlocks(FKey, buffer, size);
    }
    void Decrypt(void* buffer, std::size_t size) override {
        SetKey();
        BlowfishDecryptBlocks(FKey, buffer, size);
    }

private:
    // Keeps the key as long as Password equals FKeyOf, and computes it anew after a change.
    void SetKey() {
        if (Password == FKeyOf) return;
        TMD5Digest digest;
        MD5String(Password, digest);
        BlowfishInit(FKey, &digest, sizeof digest);
        FKeyOf = Password;
    }

    TBlowfishState FKey = {};
    std::string FKeyOf;
};

} // namespace kartei
