// Used by the checks of starts, start numbers and the distribution of forkings.
#pragma once

class TZNReportWriter;

// Writes the inconsistencies in the open competition under a title, whichever window has caused
// them. If there are none, writes that there are no errors, unless hasFehler says that the caller's
// own check has found some.
void WriteInconsistencies(TZNReportWriter& writer, bool hasFehler = false);
