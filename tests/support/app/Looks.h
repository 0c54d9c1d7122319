// Checks what people see in a window: words in the wrong language, shortened captions, a window too
// large for the screen.
#pragma once

#include <QtWidgets>

// Describes a control in failure messages: 'btn_OK "OK" in BottomPanel'.
QString NameOf(const QWidget* control);

// Returns the controls of a type in a window or panel, without those in windows that it owns.
template <class Control>
std::vector<Control*> PartsOf(const QWidget* around) {
    std::vector<Control*> parts;
    for (QWidget* part : around->findChildren<QWidget*>()) {
        auto* control = dynamic_cast<Control*>(part);
        if (control && part->window() == around->window()) parts.push_back(control);
    }
    return parts;
}

// Checks the texts and sizes of windows. Each fault fails the test only once.
//
// Texts are often joined from several entries, numbers and names, so each word must occur in the
// text table's column of the current language. Texts that MLText() doesn't find fail too, which
// covers painted and printed ones.
class TLooks {
public:
    explicit TLooks(int language);
    ~TLooks();

    // Allows words that aren't in the text table, such as names in the test's data.
    void Allow(const QString& words);

    // Checks everything that is visible in the window now.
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
    QSet<QString> judged_; // texts already checked
    QSet<QString> told_;   // faults already reported
    QStringList unknown_;  // texts that MLText() didn't find
};
