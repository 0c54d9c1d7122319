// Runs the tests of cursors again, with every session as the client of a server.

#include "support/LeftOut.h"
#include "support/engine/CursorTable.h"

namespace {

const bool throughServer = kartei::TestDatabase::ThroughServer = true;

const TLeftOut leftOut = {
    // Left out, because these tests access the files, or parts of the cursor for which there is no
    // request.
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
    // Left out, because these tests need the natural order. It has no name, so a client can't
    // select it.
    "CopyTest.CopyTakesWhatTheCursorShows", "CopyTest.OptimizedTableLiesInIndexOrder",
    "Indexes.DuplicateKeysStopTheBuildUnlessSomebodyAgrees", "Reading.Blocks",
    // Left out, because these tests copy a table into a folder, which a client can't name.
    "CopyTest.CopyGoesToMemoryAndBack", "CopyTest.EncryptedTableStaysSo",
    // Left out, because these tests expect what a client doesn't have. A client can't suppress
    // triggers, since they run on the server. If an error handler there aborts a write, the client
    // gets no EAbort. A client's filters are called for every record.
    "WithEvents.HandlerDecidesAboutFailedWrites", "WithEvents.TriggersAndLocksComeInOrder",
    "Filters.AreCombinedAndCanBeDroppedOneByOne"};

} // namespace
