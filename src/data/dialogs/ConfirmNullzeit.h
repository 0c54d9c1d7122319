// Asks for confirmation before the zero time or the date of a competition with results is changed.
#pragma once

class QDate;
class QWidget;
class TQVWKDaten;

bool ConfirmNullzeitChange(QWidget* owner, const TQVWKDaten& wk, int nullzeit);
bool ConfirmDateChange(QWidget* owner, const TQVWKDaten& wk, QDate date);
