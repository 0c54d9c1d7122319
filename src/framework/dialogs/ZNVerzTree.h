// The folders of all disks, as a tree.
//
// Folders aren't watched: on some systems nobody can rename a watched one. So the tree shows what
// there was when it was read, and what was changed in it.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"

#include <QFileSystemModel>

// Qt's model of files and folders, as both choosers use it. None is ever deleted: a thread of its
// own reads the folders, and its end would wait for a share that hangs.
class TZNFileModel : public QFileSystemModel {
public:
    static TZNFileModel* New(QDir::Filters filter);

private:
    explicit TZNFileModel(QDir::Filters filter);
};

class TZNVerzTree : public TGuardedArea<QTreeView> {
public:
    explicit TZNVerzTree(QWidget* parent = nullptr);

    void Read();          // anew
    QString Verz() const; // empty when none is selected
    void SetVerz(const QString& verz);

    // Both give a folder another name: a new one in the selected folder, and that folder itself.
    // False when none is selected, or it can't be changed.
    bool NeuVerz();
    bool RenameVerz();
    bool IsEditing() const { return state() == EditingState; }

    TEvent<> OnSelect;              // by the user
    TEvent<QPoint> OnContextMenu;   // below the folder under the mouse, which is selected
    TEvent<QString> OnRenameFailed; // the folder's path

    void scrollTo(const QModelIndex& folder, ScrollHint hint = EnsureVisible) override;

protected:
    bool ViewportEvent(QEvent* e) override;
    void ContextMenuEvent(QContextMenuEvent* e) override;

private:
    class TDelegate;
    void Rename(const QString& verz, const QString& name);
    void Select(const QModelIndex& folder);

    TZNFileModel* model_ = nullptr;
    bool following_ = false; // the program selects
    bool used_ = false;      // people have looked elsewhere since
};
