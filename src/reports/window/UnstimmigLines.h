// The part that the checks of starts, start numbers and distribution share.
#pragma once

class TZNReportWriter;

// What doesn't fit together in the open competition, whichever window has made it, under a title.
void WriteUnstimmigkeiten(TZNReportWriter& writer);
