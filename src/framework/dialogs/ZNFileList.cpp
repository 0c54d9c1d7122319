/*
 * Shows one folder through two stacked models: Qt's file model reads the disk, and a proxy on top
 * leaves out unwanted files and formats the columns. Read() must run before SetVerz() and
 * SelectFile(), because it creates both models, and SetVerz() must come before SelectFile(),
 * because it drops a pending selection. Reading goes on in the background, so a file that can't be
 * found yet is tried again when a folder has been loaded. While the program itself moves the
 * selection, isProgramSelecting_ keeps OnSelectFile from being called.
 */
#include "framework/dialogs/ZNFileList.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/EnterKey.h"
#include "framework/controls/edits/ZNNumberEdit.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"

namespace {

enum { NameColumn, SizeColumn, TypeColumn, DateColumn }; // columns of Qt's model

// Rounds up to whole KB, so that only an empty file shows 0: 1 byte gives "1 KB" and 1025 bytes
// give "2 KB".
QString SizeText(qint64 bytes) {
    return FormatLocaleNumber(std::ceil(static_cast<double>(bytes) / 1024), 0, true) + " KB";
}

} // namespace

// Filters the files of Qt's model, and formats sizes and dates for the user.
class TZNFileList::TShownFiles : public QSortFilterProxyModel {
public:
    TShownFiles(TZNFileList* list, TZNFileModel* model) : QSortFilterProxyModel(list), list_(list) {
        setSourceModel(model);
    }

    // Lets the file model sort, and this proxy keeps the order of its rows. The inherited sort()
    // would compare the displayed texts, in which "10 KB" comes before "9 KB".
    void sort(int column, Qt::SortOrder order) override { sourceModel()->sort(column, order); }

    QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
        if (role != Qt::DisplayRole) {
            return QSortFilterProxyModel::headerData(section, orientation, role);
        }
        static const QHash<int, QString> captions{
            {NameColumn, "Datei"}, {SizeColumn, "Groesse"}, {DateColumn, "Geaendert"}};
        // A column that isn't in the table gets an empty caption.
        return MLText(captions.value(section));
    }

    QVariant data(const QModelIndex& item, int role) const override {
        if (role != Qt::DisplayRole || item.column() == NameColumn) {
            return QSortFilterProxyModel::data(item, role);
        }
        const QFileInfo file = list_->model_->fileInfo(mapToSource(item));
        if (item.column() == SizeColumn) return file.isDir() ? QString() : SizeText(file.size());
        const UserLocale& formats = GetUserLocale();
        return file.lastModified().toString(formats.ShortDateFormat + ' ' +
                                            formats.ShortTimeFormat);
    }

protected:
    bool filterAcceptsRow(int row, const QModelIndex& parent) const override {
        const TZNFileModel& model = *list_->model_;
        const QModelIndex item = model.index(row, NameColumn, parent);
        // Folders pass without being asked about. This also keeps the folders above the shown one
        // in the proxy; without them, SetVerz() couldn't map its root index.
        return model.isDir(item) || !list_->fileFilter_ || list_->fileFilter_(model.fileName(item));
    }

private:
    TZNFileList* list_;
};

TZNFileList::TZNFileList(QWidget* parent) : TGuardedArea(parent) {
    setRootIsDecorated(false);
    setUniformRowHeights(true);
    setEditTriggers(NoEditTriggers);
    setSortingEnabled(true);
    Connect(this, &QAbstractItemView::doubleClicked, this,
            [this](const QModelIndex& item) { Execute(item); });
}

// Only stores the filters. The masks reach the file model with the next Read().
void TZNFileList::SetFilter(const QStringList& masks,
                            std::function<bool(const QString&)> fileFilter) {
    masks_ = masks;
    fileFilter_ = std::move(fileFilter);
}

void TZNFileList::Read() {
    const QScopedValueRollback following(isProgramSelecting_, true);
    // Deletes the former proxy at the end of this function, when the view already uses the new
    // one.
    const std::unique_ptr<TShownFiles> former(shown_);
    model_.reset(new TZNFileModel(QDir::AllDirs | QDir::Files));
    model_->setNameFilters(masks_);
    // Hides the files that don't match the masks; by default, Qt would show them disabled.
    model_->setNameFilterDisables(false);
    shown_ = new TShownFiles(this, model_.get());
    setModel(shown_);
    hideColumn(TypeColumn);
    header()->setStretchLastSection(false);
    header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    header()->setSectionResizeMode(NameColumn, QHeaderView::Stretch);
    sortByColumn(NameColumn, Qt::AscendingOrder);
    // setModel() has given the view a new selection model, so this connection must be made after
    // it and again in each Read().
    Connect(selectionModel(), &QItemSelectionModel::currentChanged, this,
            [this](const QModelIndex& current) {
                const QModelIndex item = shown_->mapToSource(current);
                if (!isProgramSelecting_ && item.isValid() && !model_->isDir(item)) {
                    OnSelectFile(model_->fileName(item));
                }
            });
    Connect(model_.get(), &QFileSystemModel::directoryLoaded, this,
            [this] { SelectPendingFile(); });
}

void TZNFileList::SetVerz(const QString& verz) {
    const QScopedValueRollback following(isProgramSelecting_, true);
    pendingFile_.clear();
    // The current item belongs to the former folder.
    setCurrentIndex({});
    setRootIndex(shown_->mapFromSource(model_->setRootPath(verz)));
}

// --- Selecting ---

void TZNFileList::SelectFile(const QString& fileName) {
    pendingFile_ = fileName;
    SelectPendingFile();
}

void TZNFileList::SelectPendingFile() {
    if (pendingFile_.isEmpty()) return;
    const QModelIndex file =
        shown_->mapFromSource(model_->index(WithSlash(model_->rootPath()) + pendingFile_));
    // The file hasn't been read, doesn't exist or is filtered out. Its name stays pending until it
    // is found or another SelectFile() or SetVerz() replaces it.
    if (!file.isValid()) return;
    pendingFile_.clear();
    const QScopedValueRollback following(isProgramSelecting_, true);
    setCurrentIndex(file);
    scrollTo(file);
}

void TZNFileList::Execute(const QModelIndex& item) {
    const QModelIndex source = shown_->mapToSource(item);
    if (!source.isValid()) return;
    const QString path = model_->filePath(source);
    if (model_->isDir(source)) {
        OnOpenVerz(path);
    } else {
        OnExecuteFile(model_->fileName(source));
    }
}

void TZNFileList::KeyPressEvent(QKeyEvent* e) {
    const bool isEnter = IsEnter(*e);
    // Without a current item, Enter takes the usual way through the base class.
    if (isEnter && currentIndex().isValid()) {
        Execute(currentIndex());
    } else {
        TGuardedArea::KeyPressEvent(e);
    }
}
