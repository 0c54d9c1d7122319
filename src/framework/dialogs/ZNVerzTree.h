// The folders of all disks, as a tree.
//
// Folders aren't watched: on some systems nobody can rename a watched one. So the tree shows what
// there was when it was read, and what was changed in it.
#pragma once

#include "framework/controls/forms/Event.h"
#include "framework/controls/forms/GuardedWidget.h"

#include <QFileSystemModel>

// Qt's model of files and folders, as both choosers use it. A thread of its own reads the folders,
// and its end would wait for a share that hangs. So a model that nobody needs any more goes when
// all is read.
class TZNFileModel : public QFileSystemModel {
public:
    explicit TZNFileModel(QDir::Filters filter);

    void DeleteAfterReading();
    void fetchMore(const QModelIndex& folder) override;

private:
    QSet<QString> reading_; // folders
    bool isDeletePending_ = false;
};

struct TFileModelDeleter {
    void operator()(TZNFileModel* model) const { model->DeleteAfterReading(); }
};
using TFileModelPtr = std::unique_ptr<TZNFileModel, TFileModelDeleter>;

class TZNVerzTree : public TGuardedArea<QTreeView> {
public:
    explicit TZNVerzTree(QWidget* parent = nullptr);

    void Read();          // anew
    QString Verz() const; // empty when none is selected
    void SetVerz(const QString& verz);

    // Both give a folder another name: a new one in the selected folder, and that folder itself.
    // False when none is selected, or it can't be changed.
    bool CreateVerz();
    bool EditVerzName();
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

    TFileModelPtr model_;
    bool isProgramSelecting_ = false; // the program selects
    bool hasUserScrolled_ = false;    // people have looked elsewhere since
};
