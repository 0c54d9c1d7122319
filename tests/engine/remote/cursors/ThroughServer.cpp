// Runs the tests of cursors again, with every session as the client of a server.

#include "support/LeftOut.h"
#include "support/engine/CursorTable.h"

namespace {

const bool throughServer = kartei::TestDatabase::ThroughServer = true;

const TLeftOut leftOut = {
    // These tests access the files, or parts of the cursor for which there is no request.
    "AlterTest.DamagedTableLosesNothing", "Blobs.DamagedChainsAreReported",
    "Blobs.FailedWriteChangesNoBlob", "ComputedFields.FollowTheFieldsTheyDependOn",
    "CopyTest.SettingsOfTheTextIndexStay", "ExpressionFilter.FewRecordsComeInTheSameOrderAsMany",
    "ExpressionFilter.IndexesAreUsedForEachSuitableCondition",
    "ExpressionFilter.FindsOtherRecordsWhenOuterValuesChange", "Find.NothingInAnEmptyTable",
    "Indexes.DamagedIndexIsFoundAndCanBeDeleted", "Indexes.DumpAndSizes",
    "Records.FailureInTheMiddleIsTakenBack", "Records.WritesWithoutRefreshKeepTheIndexesCorrect",
    "Streams.TheOldFormatWithoutHashesIsStillRead", "Tables.BlobSpaceCountsWholeBlocks",
    "TextIndex.FailedChangeLeavesNoWordsInTheIndex",
    "TextIndex.MissingAndSurplusWordsAreFoundAndRepaired",
    // These tests need the natural order, which a client can't select since it has no name.
    "CopyTest.CopyTakesWhatTheCursorShows", "CopyTest.OptimizedTableLiesInIndexOrder",
    "Indexes.DuplicateKeysStopTheBuildUnlessSomebodyAgrees", "Reading.Blocks",
    // These tests copy a table into a folder.
    "CopyTest.CopyGoesToMemoryAndBack", "CopyTest.EncryptedTableStaysSo",
    // On a server, triggers run in the server, and every filter of a client is evaluated for each
    // record.
    "WithEvents.HandlerDecidesAboutFailedWrites", "WithEvents.TriggersAndLocksComeInOrder",
    "Filters.AreCombinedAndCanBeDroppedOneByOne"};

} // namespace
