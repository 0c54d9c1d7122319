// The part that the checks of starts, start numbers and distribution share.
#pragma once

class TZNReportWriter;

// What doesn't fit together in the open competition, whichever window has made it, under a title.
// Without any it says that there are no errors, unless the check itself has found some.
void WriteInconsistencies(TZNReportWriter& writer, bool hasFehler = false);
