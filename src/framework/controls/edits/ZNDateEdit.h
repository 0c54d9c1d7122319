// An edit for dates in the system's short format, with a calendar to choose from.
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

// A calendar button that goes back or forward by a month, or by a year if it is `large`.
class TZNCalButton : public TZNGraphicButton {
public:
    TZNCalButton(QWidget* parent, bool forward, bool large);

protected:
    void DrawContent(QPainter& canvas, const QRect& rect, TZNState state) override;

private:
    bool forward_, large_;
};

class TZNDateEdit : public TZNCustomEdit {
public:
    explicit TZNDateEdit(QWidget* parent = nullptr);

    QDate Date() const; // also while it is being typed; invalid if there is none
    void SetDate(const QDate& date);
    bool IsValid() const { return Date().isValid(); }

    void OpenCalendar();

    void ClearValue() override { SetDate({}); }
    void ShowValue() override;
    bool IsNull() const override { return text().isEmpty(); }

protected:
    bool CheckKey(QChar c) override;
    bool CheckText() override;
    QString InvalidTextMessage() const override;
    void KeyPressEvent(QKeyEvent* e) override;
};
