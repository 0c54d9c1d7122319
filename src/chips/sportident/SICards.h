// Decodes SportIdent cards from their blocks of 128 bytes.
#pragma once

#include "chips/sportident/SIData.h"

#include <QList>

#include <map>

// Each family has its own event and read command. Newer cards have their kind in block 0.
enum class TSICardFamily { Card5, Card6, Newer };

using TSICardBlocks = std::map<int, QByteArray>; // by block number

// Returns the block to read next; std::nullopt if the card is complete or its kind is unknown.
std::optional<int> NextSIBlock(TSICardFamily family, const TSICardBlocks& blocks);

// Returns std::nullopt if blocks are missing or the kind is unknown. The 12-hour times of a card 5
// become the last possible moments before leseZeit.
std::optional<TBaseControlCard> DecodeSICard(TSICardFamily family, const TSICardBlocks& blocks,
                                             const QDateTime& leseZeit);

// Decodes the card blocks in a reader's backup memory. Incomplete cards have IsValid false.
std::vector<TBaseControlCard> DecodeSIBackupCards(const QList<QByteArray>& memory,
                                                  const QDateTime& leseZeit);

// A card 5 stores 12-hour times without a date. Sets each time to its last possible moment before
// `latest`. Call this for cards from a reader's memory, which may be read days after the race.
void SetSICard5Dates(TBaseControlCard& card, const QDateTime& latest);
