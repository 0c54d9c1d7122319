// A line is "$", the kind and further fields with commas, "*", a check sum and a line feed. The
// check sum adds the bytes between "$" and "*", as two hexadecimal digits. Times of day are in
// 1/100 s. The two columns are independent lists:
//
//     to the unit                from the unit
//     STATUS                     STATUS,type,id,code,ISO time,battery,oldest,recent
//     SETTIME,ISO time           DONE
//     SETCODE,code               REFUSED
//     ERASE                      CARD,number,week,year,code,time,code,time …   number 0: damaged
//     BACKUP                     PUNCH,number,code,time
//     SIGNAL                     TIME,time,bib number,leg,contact closed
//     TIMES
#include "chips/daze/DazeFrames.h"

namespace {

constexpr int MaxLine = 4096;

// Names in the protocol, indexed by TDazeCommand::TKind and TDazeMessage::TKind.
const QStringList CommandNames{"STATUS", "SETTIME", "SETCODE", "ERASE",
                               "BACKUP", "SIGNAL",  "TIMES"};
const QStringList MessageNames{"", "STATUS", "DONE", "REFUSED", "CARD", "PUNCH", "TIME"};

QByteArray CheckSum(const QByteArray& body) {
    unsigned sum = 0;
    for (const char c : body) sum += static_cast<quint8>(c);
    return QByteArray(1, static_cast<char>(sum)).toHex().toUpper();
}

QByteArray EncodeLine(const QStringList& fields) {
    const QByteArray body = fields.join(',').toLatin1();
    return '$' + body + '*' + CheckSum(body) + '\n';
}

// Skips everything before a "$". Returns std::nullopt for an incomplete line, an empty list for a
// damaged one.
std::optional<QStringList> DecodeNextLine(QByteArray& input) {
    const qsizetype begin = input.indexOf('$');
    input.remove(0, begin < 0 ? input.size() : begin);
    const qsizetype end = input.indexOf('\n');
    const qsizetype next = input.indexOf('$', 1);
    if ((next > 0 && (end < 0 || next < end)) || (end < 0 && input.size() > MaxLine)) {
        input.remove(0, 1);
        return QStringList();
    }
    if (end < 0) return std::nullopt;
    const QByteArrayList parts = input.mid(1, end - 1).trimmed().split('*');
    input.remove(0, end + 1);
    if (parts.size() != 2 || parts[1] != CheckSum(parts[0])) return QStringList();
    return QString::fromLatin1(parts[0]).split(',');
}

QStringList NumberTexts(std::initializer_list<int> numbers) {
    QStringList fields;
    for (const int number : numbers) fields += QString::number(number);
    return fields;
}

// Reads the fields after a message's kind.
class TFields {
public:
    explicit TFields(QStringList fields) : fields_(std::move(fields)) {}

    QString Text() {
        if (AtEnd()) isSound_ = false;
        return fields_.value(next_++);
    }
    int Number(int minimum = 0, int maximum = std::numeric_limits<int>::max()) {
        bool ok = false;
        const int number = Text().toInt(&ok);
        if (!ok || number < minimum || number > maximum) isSound_ = false;
        return number;
    }
    int TimeOfDay() { return Number(0, Zeit::Tag - 1); }
    QDateTime Moment() { return QDateTime::fromString(Text(), Qt::ISODateWithMs); }
    bool AtEnd() const { return next_ >= fields_.size(); }
    bool IsSound() const { return isSound_ && AtEnd(); }

private:
    QStringList fields_;
    int next_ = 1;
    bool isSound_ = true;
};

constexpr int MaxCode = 255;

TBaseControlCard ParseCard(TFields& fields) {
    TBaseControlCard card{.ChipNr = fields.Number(),
                          .ChipVersion = ChipTyp::Daze,
                          .DazeProdWeek = fields.Number(0, 53),
                          .DazeProdYear = fields.Number(0, 9999)};
    while (!fields.AtEnd())
        card.Stempel.push_back({fields.Number(0, MaxCode), -1, fields.TimeOfDay()});
    card.IsValid = card.ChipNr > 0;
    return card;
}

} // namespace

QByteArray EncodeDazeCommand(const TDazeCommand& command) {
    QStringList fields{CommandNames[command.Kind]};
    if (command.Kind == TDazeCommand::SetTime) fields += command.Time.toString(Qt::ISODateWithMs);
    if (command.Kind == TDazeCommand::SetCode) fields += QString::number(command.CodeNr);
    return EncodeLine(fields);
}

std::optional<TDazeCommand> DecodeNextDazeCommand(QByteArray& input) {
    while (const std::optional<QStringList> line = DecodeNextLine(input)) {
        const qsizetype kind = CommandNames.indexOf(line->value(0));
        if (kind < 0) continue;
        TFields fields(*line);
        TDazeCommand command{static_cast<TDazeCommand::TKind>(kind)};
        if (command.Kind == TDazeCommand::SetTime) command.Time = fields.Moment();
        if (command.Kind == TDazeCommand::SetCode) command.CodeNr = fields.Number();
        if (fields.IsSound()) return command;
    }
    return std::nullopt;
}

QByteArray EncodeDazeMessage(const TDazeMessage& message) {
    QStringList fields{MessageNames[message.Kind]};
    const TDazeStatus& unit = message.UnitStatus;
    const TBaseControlCard& card = message.CardData;
    if (message.Kind == TDazeMessage::Status) {
        fields << unit.Typ << NumberTexts({unit.MTRId, unit.CodeNr})
               << unit.CurrentTime.toString(Qt::ISODateWithMs)
               << NumberTexts({unit.BatteryStatus, unit.OldestPackage, unit.RecentPackage});
    } else if (message.Kind == TDazeMessage::Card) {
        fields << NumberTexts(
            {card.IsValid ? card.ChipNr : 0, card.DazeProdWeek, card.DazeProdYear});
        for (const TStempelRec& punch : card.Stempel)
            fields << NumberTexts({punch.CodeNr, punch.CodeZeit});
    } else if (message.Kind == TDazeMessage::Punch) {
        fields << NumberTexts({message.ChipNr, message.CodeNr, message.Zeit});
    } else if (message.Kind == TDazeMessage::Time) {
        fields << NumberTexts(
            {message.Zeit, message.StartNr, message.LNr, message.IsContactClosed});
    }
    return EncodeLine(fields);
}

std::optional<TDazeMessage> DecodeNextDazeMessage(QByteArray& input) {
    const std::optional<QStringList> line = DecodeNextLine(input);
    if (!line) return std::nullopt;
    TFields fields(*line);
    const qsizetype kind = std::max<qsizetype>(0, MessageNames.indexOf(line->value(0)));
    TDazeMessage message{static_cast<TDazeMessage::TKind>(kind)};
    if (message.Kind == TDazeMessage::Status) {
        message.UnitStatus = {fields.Text(),   fields.Number(), fields.Number(), fields.Moment(),
                              fields.Number(), fields.Number(), fields.Number()};
    } else if (message.Kind == TDazeMessage::Card) {
        message.CardData = ParseCard(fields);
    } else if (message.Kind == TDazeMessage::Punch) {
        message.ChipNr = fields.Number();
        message.CodeNr = fields.Number(0, MaxCode);
        message.Zeit = fields.TimeOfDay();
    } else if (message.Kind == TDazeMessage::Time) {
        message.Zeit = fields.Number(0, Zeit::Max);
        message.StartNr = fields.Number(-1);
        message.LNr = fields.Number(-1);
        message.IsContactClosed = fields.Number() != 0;
    }
    return fields.IsSound() ? message : TDazeMessage();
}
