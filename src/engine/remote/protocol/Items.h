// The body of a request or reply consists of items, each an Int32 count and that many bytes. The
// C++ type of a value decides its format, and must be the same on both sides:
//     bool, numbers, enumerations      one item of their size; std::size_t must be cast to int
//     texts, TKarteiBytes, byte spans  one item of any length
//     std::vector of anything else     an Int32 item with the count, then each of them
//     std::optional                    a bool item, then the value if there is one
//     SizedBlock(bytes or text)        an Int32 item with the length, then one item
//     Since(version, value)            the value, only to and from peers of that version or later
//     structs with Items               their members, one after the other
//     other plain structs and arrays   one item with their bytes
//     a function of the packer         whatever it packs
//
//     struct TUser {
//         std::string Name;
//         std::uint16_t MaxConnections = 100;
//         static auto Items(auto& self) {
//             return ItemsOf(self.Name, Since(Version(4, 9), self.MaxConnections));
//         }
//     };
#pragma once

#include "engine/remote/protocol/Versions.h"
#include "engine/support/Compression.h"

#include <concepts>
#include <optional>
#include <ranges>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>
#include <vector>

namespace kartei {

class TKarteiPacker;

// ItemsOf, Since and SizedBlock store references to variables, and copies of temporary values.
template <class... T>
std::tuple<T...> ItemsOf(T&&... values) {
    return {std::forward<T>(values)...};
}

template <class T>
struct TKarteiSince {
    TKarteiVersion FirstVersion;
    T Value;
};
template <class T>
TKarteiSince<T> Since(TKarteiVersion version, T&& value) {
    return {version, std::forward<T>(value)};
}

template <class T>
struct TKarteiSizedBlock {
    T Bytes;
};
template <class T>
TKarteiSizedBlock<T> SizedBlock(T&& bytes) {
    return {std::forward<T>(bytes)};
}

namespace items {

template <class T, template <class...> class TTemplate>
inline constexpr bool Is = false;
template <template <class...> class TTemplate, class... T>
inline constexpr bool Is<TTemplate<T...>, TTemplate> = true;

template <class T>
concept Members = requires(T& value) {
    T::Items(value);
};

// Excludes std::size_t: it has eight bytes, but counts are sent with four.
template <class T>
concept Plain =
    std::is_trivially_copyable_v<T> && !std::is_pointer_v<T> && !std::same_as<T, std::size_t>;

} // namespace items

class TKarteiPacker {
public:
    explicit TKarteiPacker(TKarteiVersion peerVersion) : FPeerVersion(peerVersion) {}

    TKarteiVersion PeerVersion() const { return FPeerVersion; }
    const TKarteiBytes& Body() const { return FBody; }

    template <class... T>
    TKarteiPacker& Pack(const T&... values) {
        (PackValue(values), ...);
        return *this;
    }
    void PackItem(const void* bytes, std::size_t count);

private:
    template <class T>
    void PackValue(const T& value) {
        if constexpr (items::Is<T, TKarteiSince>) {
            if (FPeerVersion >= value.FirstVersion) Pack(value.Value);
        } else if constexpr (items::Is<T, TKarteiSizedBlock>) {
            Pack(static_cast<std::int32_t>(value.Bytes.size()), value.Bytes);
        } else if constexpr (items::Members<T>) {
            std::apply([&](const auto&... members) { Pack(members...); }, T::Items(value));
        } else if constexpr (std::convertible_to<const T&, std::string_view>) {
            const std::string_view text = value;
            PackItem(text.data(), text.size());
        } else if constexpr (std::convertible_to<const T&, std::span<const std::uint8_t>>) {
            const std::span<const std::uint8_t> bytes = value;
            PackItem(bytes.data(), bytes.size());
        } else if constexpr (items::Is<T, std::vector>) {
            Pack(static_cast<std::int32_t>(value.size()));
            for (const auto& element : value) Pack(element);
        } else if constexpr (items::Is<T, std::optional>) {
            Pack(value.has_value());
            if (value) Pack(*value);
        } else if constexpr (std::invocable<const T&, TKarteiPacker&>) {
            value(*this);
        } else {
            static_assert(items::Plain<T>);
            PackItem(&value, sizeof value);
        }
    }

    TKarteiVersion FPeerVersion;
    TKarteiBytes FBody;
};

// Reads the items of a message's body, and owns the body. Throws KARTEI_UNCOMPRESS if an item is
// missing or has the wrong length.
class TKarteiUnpacker {
public:
    TKarteiUnpacker() = default;
    TKarteiUnpacker(TKarteiBytes body, TKarteiVersion peerVersion)
        : FBody(std::move(body)), FPeerVersion(peerVersion) {}

    TKarteiVersion PeerVersion() const { return FPeerVersion; }
    // Call this if the peer's version is one of the body's items.
    void SetPeerVersion(TKarteiVersion version) { FPeerVersion = version; }
    std::size_t RemainingSize() const { return FBody.size() - FUnpackPos; }

    // A span in `values` must be as long as the received item.
    template <class... T>
    TKarteiUnpacker& Unpack(T&&... values) {
        (UnpackValue(values), ...);
        return *this;
    }
    // Don't call this twice in the arguments of a function: their order isn't defined.
    template <class T>
    T Get() {
        T value = {};
        Unpack(value);
        return value;
    }
    template <class TFirst, class TSecond, class... T>
    std::tuple<TFirst, TSecond, T...> Get() {
        return {Get<TFirst>(), Get<TSecond>(), Get<T>()...};
    }

    std::span<const std::uint8_t> NextItem(); // of any length; points into this object
    void UnpackItem(void* bytes, std::size_t count);
    // Throws if the rest of the body is too short for `count` items. Call this before allocating
    // their memory.
    void CheckCount(std::int64_t count, std::size_t itemSize = 0) const;

private:
    [[noreturn]] static void RaiseInvalidMessage();

    template <class T>
    void UnpackValue(T& value) {
        using TValue = std::remove_const_t<T>;
        if constexpr (items::Is<TValue, TKarteiSince>) {
            if (FPeerVersion >= value.FirstVersion) Unpack(value.Value);
        } else if constexpr (items::Is<TValue, TKarteiSizedBlock>) {
            const auto size = Get<std::int32_t>();
            Unpack(value.Bytes);
            if (std::ssize(value.Bytes) != size) RaiseInvalidMessage();
        } else if constexpr (items::Members<T>) {
            std::apply([&](auto&&... members) { Unpack(members...); }, T::Items(value));
        } else if constexpr (std::same_as<T, std::string> || std::same_as<T, TKarteiBytes>) {
            const auto item = NextItem();
            value.assign(item.begin(), item.end());
        } else if constexpr (std::same_as<TValue, std::span<std::uint8_t>>) {
            UnpackItem(value.data(), value.size());
        } else if constexpr (items::Is<T, std::vector>) {
            const auto count = Get<std::int32_t>();
            CheckCount(count);
            value.clear();
            for (int i = 0; i < count; ++i) Unpack(value.emplace_back());
        } else if constexpr (items::Is<T, std::optional>) {
            value.reset();
            if (Get<bool>()) Unpack(value.emplace());
        } else if constexpr (std::same_as<T, bool>) {
            value = Get<std::uint8_t>() != 0;
        } else {
            static_assert(items::Plain<T> && !std::ranges::view<T>);
            UnpackItem(&value, sizeof value);
        }
    }

    TKarteiBytes FBody;
    std::size_t FUnpackPos = 0;
    TKarteiVersion FPeerVersion = 0;
};

} // namespace kartei
