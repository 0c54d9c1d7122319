// Asks the user before a command deletes what people have entered, read or decided.
#pragma once

#include <QString>

class QWidget;

// Returns the translated question, and in the next line what is lost, if anything: "Damit gehen
// verloren: 16 Laeufer".
QString VerlusteQuestionText(const QString& question, const QString& verluste);

// If nothing is lost, returns true without a question.
bool ConfirmVerluste(QWidget* owner, const QString& caption, const QString& question,
                     const QString& verluste);
