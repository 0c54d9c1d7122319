// The definition of a new table: its settings, fields and indexes.
#pragma once

#include "engine/storage/IndexFile.h"
#include "engine/support/Types.h"

#include <optional>
#include <string>
#include <vector>

namespace kartei {

struct TKarteiTableSettings {
    int LocaleID = 0; // 0: texts are ordered by their bytes
    int UserMajorVersion = 0;
    int UserMinorVersion = 0;
    bool Encrypted = false;
    std::string Password; // of an encrypted table
    std::string Description;
    int IndexPageSize = 4096;
    int BlobBlockSize = 512;
    int LastAutoIncID = 0;
};

struct TKarteiTableDefinition : TKarteiTableSettings {
    std::vector<TKarteiFieldDefinition> Fields; // with their DataSize and Offset
    TKarteiIndexDefinition PrimaryIndex = AutoPrimaryIndexDefinition();
    std::vector<TKarteiIndexDefinition> SecondaryIndexes;
    TKarteiIndexDefinition TextIndex = EmptyTextIndexDefinition();
    // The stop words and the characters of words for the full-text index. If one of these is
    // missing or empty, a new table gets the default, an altered table keeps its own.
    std::optional<std::vector<std::string>> TextStopWords;
    std::string TextSpaceChars;
    std::string TextIncludeChars;
};

} // namespace kartei
