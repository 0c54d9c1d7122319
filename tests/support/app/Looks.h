// What a careful person sees at one look at a window: words in the wrong language, captions that
// are cut off, a window that doesn't fit the screen.
#pragma once

#include <QtWidgets>

// For failures: 'btn_OK "OK" in BottomPanel'.
QString NameOf(const QWidget* control);

// The controls of a kind in a window or panel, without those of the windows that it owns.
template <class Control>
std::vector<Control*> PartsOf(const QWidget* around) {
    std::vector<Control*> parts;
    for (QWidget* part : around->findChildren<QWidget*>()) {
        auto* control = dynamic_cast<Control*>(part);
        if (control && part->window() == around->window()) parts.push_back(control);
    }
    return parts;
}

// Each fault fails the test once, however often it is seen.
//
// Texts are often joined from several entries, numbers and names, so they are judged by their
// words: each must stand in some entry of the text table in the language of the moment. While it
// lives it also judges what MLText finds no entry for; that covers what is painted or printed.
class TLooks {
public:
    explicit TLooks(int language);
    ~TLooks();

    // Words that need no entry, such as the names in the test's data.
    void Allow(const QString& words);

    // All that can be seen of the window now.
    void Check(QWidget* window);

private:
    void CheckPlace(const QWidget* window);
    void CheckTexts(QWidget* control);
    void CheckRoom(QWidget* control);
    void CheckColumns(QWidget* control);
    void CheckWords(const QString& text, const std::function<QString()>& where);
    void Fail(const QString& fault);

    const int language_;
    QSet<QString> allowed_;
    QSet<QString> judged_; // texts
    QSet<QString> told_;   // faults
    QStringList unknown_;  // to MLText
};
