// The program's name in texts for the user.
#pragma once

#include <QDate>
#include <QString>

QString ProgramName();     // "Quarvelle"
QString FullProgramName(); // "QV12 Quarvelle", in the head of every printed page
QDate GetBuildDate();      // of the running program
