#pragma once

namespace LogColumn {
constexpr auto IdNr = "IdNr";
constexpr auto SentOK = "SentOK";
constexpr auto Zeit = "Zeit";
constexpr auto StartNr = "StartNr";
constexpr auto LNr = "LNr";
constexpr auto Stempel = "ChipStempelZeit";
constexpr auto Start = "Start";
constexpr auto Ziel = "Ziel";
} // namespace LogColumn
