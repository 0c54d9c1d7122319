// SportIdent cards from their blocks of 128 bytes.
#pragma once

#include "chips/sportident/SIData.h"

#include <QList>

#include <map>

// Each has its own event and command; the newer cards tell their kind in block 0.
enum class TSICardFamily { Card5, Card6, Newer };

using TSICardBlocks = std::map<int, QByteArray>; // by their numbers

// Which block is to be read next; none when the card is whole, or of an unknown kind.
std::optional<int> NextSIBlock(TSICardFamily family, const TSICardBlocks& blocks);

// None when blocks are missing or the kind is unknown. A card 5 has a clock of twelve hours and no
// days: its times are placed before the moment of reading.
std::optional<TBaseControlCard> DecodeSICard(TSICardFamily family, const TSICardBlocks& blocks,
                                             const QDateTime& leseZeit);

// The memory of a reader holds the blocks as they were read. What isn't a whole card yields one
// that isn't valid.
std::vector<TBaseControlCard> DecodeSIBackupCards(const QList<QByteArray>& memory,
                                                  const QDateTime& leseZeit);

// A memory may be read long after its cards: the times of those of kind 5 become the last
// ones before that moment.
void SetSICard5Dates(TBaseControlCard& card, const QDateTime& latest);
