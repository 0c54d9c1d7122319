// What competitions of former versions have written down as paid for their teams.
#pragma once

void InstallFormerPayments(); // see BookFormerPayments
