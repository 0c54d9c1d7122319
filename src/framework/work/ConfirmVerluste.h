// The one question before a command costs people what they have entered, read or decided. What that
// is, is counted beforehand (data/rules/Verluste.h).
#pragma once

#include <QString>

class QWidget;

// The question, native or translated, and under it: "Damit gehen verloren: 16 Laeufer". Without
// losses it is the question alone. The result is translated.
QString VerlusteQuestionText(const QString& question, const QString& verluste);

// True without a question when nothing is lost. Else No is the usual answer.
bool ConfirmVerluste(QWidget* owner, const QString& caption, const QString& question,
                     const QString& verluste);
