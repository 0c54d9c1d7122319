// The tests of cursors once more, with every session the client of a server.

#include "support/LeftOut.h"
#include "support/engine/CursorTable.h"

namespace {

const bool throughServer = kartei::TestDatabase::ThroughServer = true;

const TLeftOut leftOut = {
    // They reach into the files, or use parts of the cursor for which there is no request.
    "AlterTest.DamagedTableLosesNothing", "Blobs.DamagedChainsAreReported",
    "Blobs.FailedWriteChangesNoneOfThem", "ComputedFields.FollowTheFieldsTheyDependOn",
    "CopyTest.SettingsOfTheTextIndexStay", "ExpressionFilter.FewRecordsComeInTheSameOrderAsMany",
    "ExpressionFilter.IndexesServeItAsFarAsTheyGo", "ExpressionFilter.TakesValuesFromOutsideAnew",
    "Find.NothingInAnEmptyTable", "Indexes.DamageIsFoundAndCanBeDeleted", "Indexes.DumpAndSizes",
    "Records.FailureInTheMiddleIsTakenBack", "Records.WrittenWithoutRefreshing",
    "Streams.OldOnesHaveShortSizesAndNoHashes", "Tables.BlobSpaceCountsWholeBlocks",
    "TextIndex.FailedChangeTakesItsWordsBack",
    "TextIndex.MissingAndSurplusWordsAreFoundAndRepaired",
    // Natural order has no name to ask for.
    "CopyTest.CopyTakesWhatTheCursorShows", "CopyTest.OptimizedTableLiesInIndexOrder",
    "Indexes.DuplicateKeysStopTheBuildUnlessSomebodyAgrees", "Reading.Blocks",
    // They copy into a folder.
    "CopyTest.CopyGoesToMemoryAndBack", "CopyTest.EncryptedTableStaysSo",
    // Triggers are the server's business, and a client's filters are all asked each time.
    "WithEvents.HandlerDecidesAboutFailedWrites", "WithEvents.TriggersAndLocksComeInOrder",
    "Filters.WorkTogetherAndGoOneByOne"};

} // namespace
