// The folder that a chooser shows, part by part from the disk on. A click on a part goes there;
// with the focus it is an edit, where any other path can be typed.
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

class TZNPathBar : public TZNTextEdit {
public:
    explicit TZNPathBar(QWidget* parent = nullptr);

    const QString& Path() const { return path_; } // with "/" at its end
    void SetPath(const QString& path);

    TEvent<> OnSelect; // the user has chosen another folder, which exists

    bool AcceptInput() override;
    void ClearValue() override {} // an emptied path is the one before
    void ShowValue() override;

protected:
    bool CheckText() override;
    QString TextError() const override;
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    void MouseMoveEvent(QMouseEvent* e) override;
    void LeaveEvent(QEvent* e) override;

private:
    struct TPart {
        QString Text;
        QString Path;
        QRect Rect; // empty for those that have no room
    };
    std::vector<TPart> PathParts() const;
    const TPart* PartAt(QPoint place, const std::vector<TPart>& parts) const;
    void SetHoveredPath(const QString& path);
    QString TypedPath() const;

    QString path_;
    QString hoveredPath_; // the path of the part under the mouse
};
