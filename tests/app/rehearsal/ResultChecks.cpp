#include "ResultChecks.h"

#include "support/framework/Print.h"

#include <QtWidgets>
#include <gtest/gtest.h>

#include <span>

namespace {

QByteArray Content(const QString& fileName) {
    QFile file(fileName);
    EXPECT_TRUE(file.open(QIODevice::ReadOnly)) << fileName.toStdString();
    return file.readAll();
}

void CheckText(const TRacePlan& plan, const QString& list) {
    const QString text = list.simplified();
    std::map<std::pair<int, qsizetype>, int> places; // by class and position in the text
    for (const TPlanTeam& team : plan.Teams) {
        const QString who = QString(" %1 %2 ").arg(team.StartNr).arg(team.Name());
        const QString line =
            team.Place ? QString(" %1").arg(team.Place) + who + ClockText(team.TimeAfter(plan.Legs))
                       : who + "Fehlst";
        const qsizetype at = text.indexOf(line);
        ASSERT_GE(at, 0) << "instead of" << line.toStdString() << " the list has "
                         << text.mid(text.indexOf(who) - 8, 60).toStdString();
        places[{team.Class, at}] = team.Place ? team.Place : INT_MAX;
    }
    std::map<int, int> before;
    for (const auto& [where, place] : places) {
        ASSERT_LE(std::exchange(before[where.first], place), place) << "is out of order";
    }
}

QStringList ExpectedRunner(const TPlanTeam& team, int leg) {
    const TPlanRunner& runner = team.Runners[leg];
    const auto moment = [](int time) {
        return QDateTime(QDate::currentDate(), QTime(0, 0).addSecs(time))
            .toString(Qt::ISODateWithMs);
    };
    const auto status = [](bool isOK) { return QString(isOK ? "OK" : "MissingPunch"); };
    const bool isClassified = team.IsClassifiedAfter(leg + 1);
    QStringList texts{
        "Name/Family=" + runner.Name,
        QString("Result/ControlCard=%1").arg(runner.ChipNr),
        "Result/StartTime=" + moment(runner.Start),
        "Result/FinishTime=" + moment(runner.Finish),
        QString("Result/Time=%1").arg(runner.Time()),
        "Result/Status=" + status(!runner.IsMispunched),
        "OverallResult/Status=" + status(isClassified),
    };
    if (isClassified) texts += QString("OverallResult/Time=%1").arg(team.TimeAfter(leg + 1));
    if (isClassified && leg + 1 == std::ssize(team.Runners)) {
        texts += QString("OverallResult/Position=%1").arg(team.Place);
    }
    // The list omits punches of controls that aren't on the runner's course.
    for (const auto& [code, time] : std::span(runner.Punches).subspan(runner.IsMispunched)) {
        texts += QString("SplitTime/ControlCode=%1 SplitTime/Time=%2")
                     .arg(code)
                     .arg(time - runner.Start);
    }
    return texts;
}

// Returns the runners' texts by bib number.
std::map<int, QStringList> ReadRunners(const QString& file) {
    std::map<int, QStringList> teams;
    QXmlStreamReader xml(Content(file));
    QStringList path;
    int startNr = 0;
    while (!xml.atEnd()) {
        xml.readNext();
        if (xml.isStartElement()) {
            path += xml.name().toString();
            if (path.last() == "TeamMemberResult") teams[startNr] += " ";
        } else if (xml.isEndElement()) {
            path.removeLast();
        } else if (xml.isCharacters() && !xml.isWhitespace()) {
            if (path.last() == "BibNumber") startNr = xml.text().toInt();
            if (!path.contains("TeamMemberResult")) continue;
            teams[startNr].last() += path.last(2).join('/') + '=' + xml.text().toString() + ' ';
        }
    }
    EXPECT_FALSE(xml.hasError()) << xml.errorString().toStdString();
    return teams;
}

} // namespace

void CheckPdf(const TRacePlan& plan, const QString& file) {
    SCOPED_TRACE("PDF");
    QProcess reader;
    reader.start("pdftotext", {"-layout", file, "-"});
    ASSERT_TRUE(reader.waitForFinished(-1)) << "pdftotext is missing";
    CheckText(plan, QString::fromUtf8(reader.readAllStandardOutput()));
}

void CheckHtml(const TRacePlan& plan, const QString& file) {
    SCOPED_TRACE("HTML");
    const QByteArray html = Content(file);
    QString text = QStringDecoder(*QStringConverter::encodingForHtml(html))(html);
    text.replace(QRegularExpression("<[^>]*>"), " ");
    CheckText(plan, QTextDocumentFragment::fromHtml(text).toPlainText());
}

void CheckXml(const TRacePlan& plan, const QString& file) {
    std::map<int, QStringList> teams = ReadRunners(file);
    ASSERT_EQ(teams.size(), plan.Teams.size());
    for (const TPlanTeam& team : plan.Teams) {
        const QStringList& runners = teams[team.StartNr];
        ASSERT_EQ(runners.size(), plan.Legs) << team.Name().toStdString();
        for (int leg = 0; leg < plan.Legs; ++leg) {
            for (const QString& text : ExpectedRunner(team, leg)) {
                ASSERT_TRUE(runners[leg].contains(' ' + text + ' '))
                    << text.toStdString() << " isn't in" << runners[leg].toStdString();
            }
        }
    }
}
