// Runs the tests of cursors again, with every session as the client of a server.

#include "support/LeftOut.h"
#include "support/engine/CursorTable.h"

namespace {

const bool throughServer = kartei::TestDatabase::ThroughServer = true;

const TLeftOut leftOut = {
    // These tests access the files, or parts of the cursor for which there is no request.
    "AlterTest.DamagedTableLosesNothing", "Blobs.DamagedChainsAreReported",
    "Blobs.FailedWriteChangesNoneOfThem", "ComputedFields.FollowTheFieldsTheyDependOn",
    "CopyTest.SettingsOfTheTextIndexStay", "ExpressionFilter.FewRecordsComeInTheSameOrderAsMany",
    "ExpressionFilter.IndexesServeItAsFarAsTheyGo", "ExpressionFilter.TakesValuesFromOutsideAnew",
    "Find.NothingInAnEmptyTable", "Indexes.DamageIsFoundAndCanBeDeleted", "Indexes.DumpAndSizes",
    "Records.FailureInTheMiddleIsTakenBack", "Records.WrittenWithoutRefreshing",
    "Streams.OldOnesHaveShortSizesAndNoHashes", "Tables.BlobSpaceCountsWholeBlocks",
    "TextIndex.FailedChangeTakesItsWordsBack",
    "TextIndex.MissingAndSurplusWordsAreFoundAndRepaired",
    // These tests need the natural order, which a client can't select since it has no name.
    "CopyTest.CopyTakesWhatTheCursorShows", "CopyTest.OptimizedTableLiesInIndexOrder",
    "Indexes.DuplicateKeysStopTheBuildUnlessSomebodyAgrees", "Reading.Blocks",
    // These tests copy a table into a folder.
    "CopyTest.CopyGoesToMemoryAndBack", "CopyTest.EncryptedTableStaysSo",
    // On a server, triggers run in the server, and every filter of a client is evaluated for each
    // record.
    "WithEvents.HandlerDecidesAboutFailedWrites", "WithEvents.TriggersAndLocksComeInOrder",
    "Filters.WorkTogetherAndGoOneByOne"};

} // namespace
