// What a table can be made of. The cursor names the table in messages; where old and new structure
// are compared, it has the old one open.
#pragma once

#include "engine/session/TableDefinition.h"
#include "engine/support/errors/ErrorCodes.h"

#include <vector>

namespace kartei {

class TKarteiCursor;

// These complete what the caller leaves out, and raise for what can't be.
void VerifyTableParams(const TKarteiCursor& cursor, TKarteiTableDefinition& definition,
                       bool expressionFieldsAllowed);
void VerifyFieldDefinitions(const TKarteiCursor& cursor,
                            std::vector<TKarteiFieldDefinition>& fields, bool assignOffsets,
                            bool expressionFieldsAllowed);
void VerifyIndexDefinitions(const TKarteiCursor& cursor, TKarteiTableDefinition& definition);

[[noreturn]] void RaiseForIndex(const TKarteiCursor& cursor, TKarteiErrorCode errorCode,
                                std::string_view indexName);

// The smallest usual page that holds enough keys of the largest index.
int GetMaxPageSize(const TKarteiTableDefinition& definition);

// Whether records, or the keys of an index, have to be written anew.
bool FieldDefinitionChanged(const TKarteiFieldDefinition& oldField,
                            const TKarteiFieldDefinition& newField);
bool IndexDefinitionChanged(const TKarteiCursor& cursor, const TKarteiIndexDefinition& oldIndex,
                            const TKarteiIndexDefinition& newIndex,
                            const std::vector<TKarteiFieldDefinition>& newFields);

// Fields get their positions as their numbers, and the indexes follow.
void RenumberFields(TKarteiCursor& cursor);

} // namespace kartei
