#include "framework/work/ChangeWatch.h"

#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/controls/forms/ZNMessageDlg.h"

static constexpr int MostTold = 5;

std::function<TChangeWatch::TNews(const TKarteiTable*)> TChangeWatch::Begin;
int TChangeWatch::open_ = 0;

// The change goes on when the tables can't be read for this.
static void TryToRead(const std::function<void()>& read) {
    if (const TOutcome outcome = RunUnattended(LockWait, read); !outcome) {
        qWarning().noquote() << "Change not watched:" << outcome.Error;
    }
}

TChangeWatch::TChangeWatch(const TKarteiTable* typed) {
    if (open_++ > 0 || !Begin) return;
    TryToRead([&] { news_ = Begin(typed); });
}

TChangeWatch::~TChangeWatch() {
    --open_;
}

QStringList TChangeWatch::News() const {
    QStringList news;
    if (news_) TryToRead([&] { news = news_(); });
    return news;
}

void TChangeWatch::Tell(QWidget* owner) const {
    if (!news_ || IsUnattended()) return;
    const QStringList news = News();
    if (news.isEmpty()) return;
    QString text =
        MLText("Das passt jetzt nicht mehr zusammen:") + '\n' + news.mid(0, MostTold).join('\n');
    if (news.size() > MostTold) {
        text +=
            '\n' + MLText("... und %1 weitere. \"Startliste erstellen\", \"Pruefen\" zeigt alle.")
                       .arg(news.size() - MostTold);
    }
    ShowMeldung(owner, "Hinweis", text);
}

void WatchChange(QWidget* owner, const std::function<void()>& change) {
    const TChangeWatch watch;
    change();
    watch.Tell(owner);
}

// --- Saves ---

TSaveWatch* TSaveWatch::current_ = nullptr;

TSaveWatch::TSaveWatch() : outer_(std::exchange(current_, this)) {}

TSaveWatch::~TSaveWatch() {
    current_ = outer_;
}

void TSaveWatch::Begin(const TKarteiTable& table) {
    if (!current_) return;
    // A detail is stored before its master, and is the greater change if anything can come of it.
    if (current_->typed_ && current_->typed_->IsWatching()) return;
    current_->typed_.reset();
    current_->typed_ = std::make_unique<TChangeWatch>(&table);
}

void TSaveWatch::Tell(QWidget* owner) const {
    if (typed_) typed_->Tell(owner);
}
