// Asks once before the zero time of a competition with results changes.
#pragma once

class QWidget;
class TQVWKDaten;

bool FrageNullzeit(QWidget* owner, const TQVWKDaten& wk, int nullzeit);
