#include "framework/work/ConfirmVerluste.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"

QString VerlusteQuestionText(const QString& question, const QString& verluste) {
    const QString text = MLText(question);
    return verluste.isEmpty() ? text
                              : text + '\n' + MLText("Damit gehen verloren: %1").arg(verluste);
}

bool ConfirmVerluste(QWidget* owner, const QString& caption, const QString& question,
                     const QString& verluste) {
    return verluste.isEmpty() ||
           FrageNein(owner, caption, VerlusteQuestionText(question, verluste));
}
