// Records that another event takes over from a former one: what was paid or agreed there doesn't
// hold any more. All work on the record that is being edited.
#pragma once

class TDataSet;

void ForgetClubEvent(TDataSet& clubDB);
// The team owes what its class asks for. An entry's number at an online service is of that event.
void ForgetTeamEvent(TDataSet& teilnDB, TDataSet& katDB);
// A rented card was given back.
void ForgetRunnerEvent(TDataSet& teilnStDB);
