// Asks the user before a command deletes what people have entered, read or decided. The losses are
// counted beforehand (data/rules/Verluste.h).
#pragma once

#include <QString>

class QWidget;

// Returns the question, and in the next line what is lost: "Damit gehen verloren: 16 Laeufer". If
// nothing is lost, returns only the question. The question may be native; the result is translated.
QString VerlusteQuestionText(const QString& question, const QString& verluste);

// Returns true without a question if nothing is lost. Otherwise asks the question, with No as the
// default answer.
bool ConfirmVerluste(QWidget* owner, const QString& caption, const QString& question,
                     const QString& verluste);
