// Checks and compares table definitions. Error messages name the cursor's table. To compare two
// structures, the cursor must have the old table open.
#pragma once

#include "engine/session/TableDefinition.h"
#include "engine/support/errors/ErrorCodes.h"

#include <vector>

namespace kartei {

class TKarteiCursor;

// These functions fill in what the definition lacks, and throw if it is invalid.
void VerifyTableParams(const TKarteiCursor& cursor, TKarteiTableDefinition& definition,
                       bool expressionFieldsAllowed);
void VerifyFieldDefinitions(const TKarteiCursor& cursor,
                            std::vector<TKarteiFieldDefinition>& fields, bool assignOffsets,
                            bool expressionFieldsAllowed);
void VerifyIndexDefinitions(const TKarteiCursor& cursor, TKarteiTableDefinition& definition);

[[noreturn]] void RaiseForIndex(const TKarteiCursor& cursor, TKarteiErrorCode errorCode,
                                std::string_view indexName);

// Returns the page size that suits the longest key: 4096, 8192 or 16384 bytes.
int GetMaxPageSize(const TKarteiTableDefinition& definition);

// These return whether the records, or the keys of an index, must be written anew.
bool FieldDefinitionChanged(const TKarteiFieldDefinition& oldField,
                            const TKarteiFieldDefinition& newField);
bool IndexDefinitionChanged(const TKarteiCursor& cursor, const TKarteiIndexDefinition& oldIndex,
                            const TKarteiIndexDefinition& newIndex,
                            const std::vector<TKarteiFieldDefinition>& newFields);

// Numbers the fields by their positions, also in the definitions of the indexes.
void RenumberFields(TKarteiCursor& cursor);

} // namespace kartei
