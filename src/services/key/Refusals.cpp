/*
 * Turns the reply to a refused request into lines, and these into the text of a message. An empty
 * list means a refusal without details, for which RefusalMessage() has its own text.
 */
#include "services/key/Refusals.h"

#include "base/Errors.h"
#include "framework/basics/TextReader.h"
#include "framework/basics/ZNML.h"

static constexpr int BadRequest = -400, Unprocessable = -422;
static constexpr int MostLines = 25, MostLetters = 2000; // a box must fit on the screen

std::optional<QStringList> ReadRefusal(const TServiceReply& reply) {
    if (reply.Code != BadRequest && reply.Code != Unprocessable) return {};
    try {
        QStringList lines = TTextReader(reply.FileName).ReadLines();
        lines.removeIf([](const QString& line) { return line.trimmed().isEmpty(); });
        return lines;
    } catch (const EError&) {
        // Still a refusal, so not std::nullopt.
        return QStringList();
    }
}

QString RefusalMessage(const QString& service, const QStringList& reasons,
                       const QString& gapAfterHeading) {
    if (reasons.isEmpty()) {
        return "*** " + MLText("Keine Fehlerdetails von %1 gefunden.").arg(service);
    }
    QString text = reasons.mid(0, MostLines).join('\n');
    // Both limits are needed: ten lines of 300 letters pass the first, but with their line breaks
    // have 3009 letters and are cut to 2000.
    if (reasons.size() > MostLines || text.size() > MostLetters) {
        text = text.left(MostLetters) + "\n...";
    }
    return MLText("Fehlermeldungen von %1:").arg(service) + gapAfterHeading + text;
}
