// Shows a path as a row of folders that open by a click. While the bar has the focus, the user can
// type another path.
#pragma once

#include "framework/controls/edits/ZNCustomEdit.h"

class TZNPathBar : public TZNTextEdit {
public:
    explicit TZNPathBar(QWidget* parent = nullptr);

    const QString& Path() const { return path_; } // with "/" at its end
    void SetPath(const QString& path);

    TEvent<> OnSelect; // the user has chosen another folder, which exists

    bool AcceptInput() override;
    void ClearValue() override {} // an empty text stands for the former path
    void ShowValue() override;

protected:
    bool CheckText() override;
    QString InvalidTextMessage() const override;
    void PaintEvent(QPaintEvent* e) override;
    void MousePressEvent(QMouseEvent* e) override;
    void MouseMoveEvent(QMouseEvent* e) override;
    void LeaveEvent(QEvent* e) override;

private:
    struct TPart {
        QString Text;
        QString Path;
        QRect Rect; // empty if there is no room for this part
    };
    std::vector<TPart> PathPartsWithRects() const;
    const TPart* PartAt(QPoint place, const std::vector<TPart>& parts) const;
    void SetHoveredPath(const QString& path);
    QString TypedPath() const;

    QString path_;
    QString hoveredPath_; // the path of the part under the mouse
};
