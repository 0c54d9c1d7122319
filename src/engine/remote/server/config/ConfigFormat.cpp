#include "engine/remote/server/config/ConfigFormat.h"

#include "engine/remote/protocol/Versions.h"
#include "engine/session/EngineManager.h"
#include "engine/session/Password.h"
#include "engine/support/errors/EngineError.h"

namespace kartei {

namespace {

const int CompressionLevel = 9;
const std::size_t MaxBodySize = 256 << 20;

class TWriter {
public:
    const TKarteiVersion FileVersion = TKarteiEngineManager::EngineVersion();
    TKarteiBytes Bytes;

    template <class... T>
    void operator()(const T&... values) {
        (Write(values), ...);
    }
    template <class TMap, class TEntry>
    void Entries(const TMap& map, TEntry entry) {
        Write(static_cast<std::int32_t>(map.size()));
        for (const auto& [name, value] : map) {
            Write(name);
            entry(value);
        }
    }

private:
    template <class T>
    void Write(const T& value) {
        const auto* first = reinterpret_cast<const std::uint8_t*>(&value);
        Bytes.insert(Bytes.end(), first, first + sizeof value);
    }
    void Write(const std::string& text) {
        Write(static_cast<std::int32_t>(text.size()));
        Bytes.insert(Bytes.end(), text.begin(), text.end());
    }
    void Write(const std::vector<std::string>& texts) {
        Write(static_cast<std::int32_t>(texts.size()));
        for (const std::string& text : texts) Write(text);
    }
};

class TReader {
public:
    TKarteiVersion FileVersion;
    std::span<const std::uint8_t> Rest;

    template <class... T>
    void operator()(T&... values) {
        (Read(values), ...);
    }
    template <class TMap, class TEntry>
    void Entries(TMap& map, TEntry entry) {
        for (std::size_t left = Count(); left > 0; --left) {
            std::string name;
            typename TMap::mapped_type value = {};
            Read(name);
            entry(value);
            map.emplace(std::move(name), std::move(value));
        }
    }

private:
    std::span<const std::uint8_t> Take(std::size_t count) {
        if (count > Rest.size()) RaiseError(KARTEI_FILECORRUPT);
        return std::exchange(Rest, Rest.subspan(count)).first(count);
    }
    std::size_t Count() { // unsigned, so that a negative count is too large
        std::uint32_t count = 0;
        Read(count);
        return count;
    }

    template <class T>
    void Read(T& value) {
        std::memcpy(&value, Take(sizeof value).data(), sizeof value);
    }
    void Read(bool& value) { value = Take(1)[0] != 0; }
    void Read(std::string& text) {
        const auto bytes = Take(Count());
        text.assign(bytes.begin(), bytes.end());
    }
    void Read(std::vector<std::string>& texts) {
        for (std::size_t left = Count(); left > 0; --left) Read(texts.emplace_back());
    }
};

void SerializeEvent(auto& file, auto& event) {
    auto& settings = event.Settings;
    // The file has the first two days twice. The copy is ignored when reading.
    TKarteiFlag daysAgain[] = {settings.Days[0], settings.Days[1]};
    file(settings.Description, settings.RunType, settings.StartDate, settings.EndDate,
         settings.StartTime, settings.EndTime, settings.Interval, daysAgain, settings.Days,
         settings.DayOfMonth, settings.DayOfWeek, settings.Months, event.LastRun);
}

// `file` is a TWriter or a TReader.
void SerializeConfiguration(auto& file, auto& data) {
    auto& server = data.Server;
    file(server.AuthorizedAddresses, server.BlockedAddresses, server.DenyLogins,
         server.MaxConnections, server.Timeout, server.DeadSessionInterval,
         server.DeadSessionExpires, server.MaxDeadSessions, server.TemporaryDirectory);
    file.Entries(data.Users, [&](auto& user) {
        file(user.FullName, user.Password, user.Description, user.Administrator);
        if (file.FileVersion >= Version(4, 9)) file(user.MaxConnections);
    });
    const auto rights = [&](auto& mask) { file(mask); };
    file.Entries(data.Databases, [&](auto& database) {
        if (file.FileVersion >= Version(4, 22)) file(database.Description);
        file(database.Path);
        file.Entries(database.AuthorizedUsers, rights);
    });
    if (file.FileVersion > Version(4, 4)) {
        file.Entries(data.Procedures, [&](auto& procedure) {
            if (file.FileVersion >= Version(4, 23)) file(procedure.Description);
            file.Entries(procedure.AuthorizedUsers, rights);
        });
    }
    file.Entries(data.Events, [&](auto& event) { SerializeEvent(file, event); });
}

} // namespace

TKarteiBytes EncodeConfiguration(const TKarteiConfigData& data, const TKarteiEngineManager& engine,
                                 const std::string& password) {
    TWriter body;
    SerializeConfiguration(body, data);
    TKarteiBytes rest = engine.Compress(body.Bytes, CompressionLevel);
    TKarteiPassword(password, engine.CreateCipher).Encrypt(rest.data(), rest.size());

    TWriter file;
    file(file.FileVersion);
    file.Bytes.insert(file.Bytes.end(), rest.begin(), rest.end());
    return file.Bytes;
}

TKarteiConfigData DecodeConfiguration(TKarteiBytes bytes, const TKarteiEngineManager& engine,
                                      const std::string& password) {
    TKarteiVersion version = 0;
    TReader{0, bytes}(version);
    if (version < Version(4, 0)) RaiseError(KARTEI_OLDVERSION);
    const auto rest = std::span(bytes).subspan(sizeof version);
    TKarteiPassword(password, engine.CreateCipher).Decrypt(rest.data(), rest.size());

    const TKarteiBytes unpacked = engine.Decompress(rest, MaxBodySize);
    TReader body{version, unpacked};
    TKarteiConfigData data;
    SerializeConfiguration(body, data);
    return data;
}

} // namespace kartei
