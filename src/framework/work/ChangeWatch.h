// Names what no longer fits together because of a change. Saves, commands and imports are all
// watched, so that no window has to think of what other windows make of its data:
//
//     const TChangeWatch watch;
//     … change the tables, and commit
//     watch.Tell(this);
//
// A window that saves a record says so around it, and its table tells what was typed:
//
//     const TSaveWatch save;
//     table.Post();                      // whose BeforePost calls TSaveWatch::Begin(table)
//     save.Tell(this);
//
// They say only what is new. A change within another one is a part of that.
#pragma once

#include <QStringList>

#include <functional>
#include <memory>

class QWidget;
class TKarteiTable;

class TChangeWatch {
public:
    // Of a command or an import; or of the record that people have typed into the table, which is
    // still being edited.
    explicit TChangeWatch(const TKarteiTable* typed = nullptr);
    ~TChangeWatch();
    TChangeWatch(const TChangeWatch&) = delete;

    bool IsWatching() const { return news_ != nullptr; } // something can come of the change
    QStringList News() const;        // a line for each, translated; for a protocol
    void Tell(QWidget* owner) const; // the first ones and their sum in one box, or nothing

    // The program puts the rules here: called before the change, the result after it. None when
    // nothing can come of it.
    using TNews = std::function<QStringList()>;
    static std::function<TNews(const TKarteiTable* typed)> Begin;

private:
    static int open_;
    TNews news_;
};

// The same around a command that changes tables without saving a record.
void WatchChange(QWidget* owner, const std::function<void()>& change);

class TSaveWatch {
public:
    TSaveWatch();
    ~TSaveWatch();
    TSaveWatch(const TSaveWatch&) = delete;

    // The record that the table edits is about to be stored; nothing outside of a save.
    static void Begin(const TKarteiTable& table);
    void Tell(QWidget* owner) const;

private:
    static TSaveWatch* current_;
    TSaveWatch* const outer_;
    std::unique_ptr<TChangeWatch> typed_;
};
