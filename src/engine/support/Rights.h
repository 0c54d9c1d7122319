// The rights of a server's user to a database or a procedure, as a mask with one bit for each
// right.
#pragma once

#include <cstdint>

namespace kartei {

enum TDatabaseRight : std::uint8_t {
    drRead,
    drInsert,
    drUpdate,
    drDelete,
    drCreate,
    drAlter,
    drDrop,
    drRename,
    drMaintain,
    drBackup,
    drRestore
};

enum TProcedureRight : std::uint8_t { prExecute };

using TKarteiRights = std::int32_t;

template <class... TRight>
constexpr TKarteiRights RightsOf(TRight... rights) {
    return (0 | ... | (1 << rights));
}
constexpr bool HasRight(TKarteiRights rights, int right) {
    return (rights & RightsOf(right)) != 0;
}

inline constexpr TKarteiRights AdminRights = RightsOf(drRestore) * 2 - 1; // all of them

} // namespace kartei
