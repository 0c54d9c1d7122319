// Reports inconsistent data when starts, bib numbers or forkings are checked.
#pragma once

class TZNReportWriter;

// Writes the inconsistencies in the open competition under a title. If there are none, writes that
// there are no errors, unless the caller has found some (hasOtherFehler).
void WriteInconsistencies(TZNReportWriter& writer, bool hasOtherFehler = false);
