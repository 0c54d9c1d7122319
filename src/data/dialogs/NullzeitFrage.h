// Asks once before the zero time or the date of a competition with results changes.
#pragma once

class QDate;
class QWidget;
class TQVWKDaten;

bool FrageNullzeit(QWidget* owner, const TQVWKDaten& wk, int nullzeit);
bool FrageDatum(QWidget* owner, const TQVWKDaten& wk, QDate date);
