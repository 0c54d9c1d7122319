#include "chips/card/ControlCard.h"
#include "data/rules/times/RaceDay.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/MomentText.h"
#include "framework/basics/TextReader.h"
#include "online/web/IPClientDaze.h"
#include "online/web/QVSpMonOnlineClientIP.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

namespace {

constexpr QColor FailedColor(0xE0, 0x33, 0x33);
// Limits for unreadable lines in the log, since an answer may be a long web page.
constexpr int MostUnreadable = 20; // lines of one answer
constexpr int LongestLine = 120;
constexpr int HalfDay = 12 * 3600; // s; a clock with the right date is never off by more
const QString NoPunches = "Keine Stempel eingefuegt";

// Reads the answer despite invalid characters, so that its other lines aren't lost.
QString ReadAndDeleteAnswer(const QString& fileName) {
    const auto remove = qScopeGuard([&] { QFile::remove(fileName); });
    try {
        return TTextReader(fileName).ReadLines().join('\n');
    } catch (const EEncodingError&) {
        return QString::fromUtf8(ReadWholeFile(fileName));
    } catch (const EFileError&) {
        throw EError((MLText("Datei konnte nicht geoeffnet werden:") + ' ' + ToSystemPath(fileName))
                         .toStdString());
    }
}

QDateTime ZonelessPunchTimeAsLocal(const TWebPunch& punch) {
    return {punch.Zeit.date(), punch.Zeit.time()};
}

std::tuple<int, int, QDateTime> WebPunchKey(const TWebPunch& punch) {
    return {punch.CodeNr, punch.ChipNr, punch.Zeit};
}

QString RequestFailureText(const TWebService& service, int resultCode, const QString& errorText) {
    if (resultCode > 0) {
        return MLText(
                   QString("Verbindung zu %1 konnte nicht hergestellt werden.").arg(service.Name)) +
               ' ' + errorText;
    }
    return QString("%1 %2: %3")
        .arg(MLText("HTTP Abfrage konnte nicht ausgefuehrt werden"), QString::number(-resultCode),
             resultCode == hrNotSent ? errorText : GetHttpFehlerText(resultCode));
}

// Waits for a new time stamp, since two windows may send requests in the same millisecond.
QString NewAnswerFileName(const TWebService& service) {
    static QString last;
    QString stamp = GetDateTimeStamp();
    while (stamp == last) stamp = GetDateTimeStamp();
    last = stamp;
    return AktWK()->GetAktLogVerz() + service.Prefix + '_' + stamp + "_Down.csv";
}

} // namespace

// --- Requests ---

void TQVSpMonOnlineClientIPForm::StartRequestCycle() {
    IsWebReading = true;
    unitIndex_ = anzPunches_ = 0;
    failure_.clear();
    UpdateWebControls();
    // If cfg_.Start is still from a rehearsal on an earlier day, requests all punches of this race.
    if (ResetIfOtherRace(cfg_).Start != cfg_.Start) ApplyStartingPoint(cfg_);
    SendNextRequest();
}

void TQVSpMonOnlineClientIPForm::SendNextRequest() {
    const int count = Service().HasUnits() ? static_cast<int>(cfg_.DazeUnits.size()) : 1;
    if (unitIndex_ == count) return EndRequestCycle();
    THttpCall call = Service().GetPunches(cfg_, unitIndex_);
    call.DownFilename = NewAnswerFileName(Service());
    call.Timeout = call.ConnectTimeout = RequestTimeout;
    request_ = std::make_unique<TBackgroundRequest>(
        call, Service().Name, Progressbar,
        [this, file = call.DownFilename](int resultCode, const QString& errorText) {
            request_.reset();
            try {
                HandleAnswer(resultCode, errorText, file);
            } catch (...) {
                ReportFailure(QString(Service().Name) + ": " + ErrorText(std::current_exception()));
            }
            ++unitIndex_;
            SendNextRequest();
        });
}

void TQVSpMonOnlineClientIPForm::HandleAnswer(int resultCode, const QString& errorText,
                                              const QString& fileName) {
    if (resultCode == hrOK) {
        ProcessAnswer(ReadAndDeleteAnswer(fileName));
        if (Service().HasUnits()) unitClocks_[unitIndex_].Clear();
        // If ROC has no new punches, its answer is empty (hrEmpty). So this answer contains new
        // punches, and the time until the warning "no punches" begins again.
        if (&ChosenGroup() == gb_ROC) clock_.Clear();
    } else if (resultCode == hrEmpty) {
        ShowWebStatusMsg(MLText(NoPunches) + UnitIdForMessage(), true);
        ProcessAnswer({});
        if (Service().HasUnits()) LogIfLongSilent(unitClocks_[unitIndex_], UnitIdForMessage());
    } else {
        ReportFailure(RequestFailureText(Service(), resultCode, errorText));
    }
}

QString TQVSpMonOnlineClientIPForm::UnitIdForMessage() const {
    return Service().HasUnits() ? QString(" (%1)").arg(cfg_.DazeUnits[unitIndex_].UnitId)
                                : QString();
}

void TQVSpMonOnlineClientIPForm::ReportFailure(const QString& text) {
    failure_ = text + UnitIdForMessage();
    WriteMsgLogLine(failure_);
}

void TQVSpMonOnlineClientIPForm::LogIfLongSilent(TNoPunchClock& clock,
                                                 const QString& messageSuffix) {
    if (clock.RegisterSilence()) WriteMsgLogLine(MLText(NoPunches) + messageSuffix);
}

// --- Answers ---

void TQVSpMonOnlineClientIPForm::ProcessAnswer(const QString& text) {
    if (DoNotReceive) return;
    const TRaceDay race(*AktWK());
    const QDateTime now = QDateTime::currentDateTime();
    TWebCfg next = cfg_;
    if (IsRacePastMidnight(now)) next.ThisDayOnly = false;
    const TWebAnswer answer = Service().ReadPunches(text, next, unitIndex_);
    next.ThisDayOnly = cfg_.ThisDayOnly;
    LogUnreadableOnce(answer.Unreadable);
    std::vector<TOnlineStempelRec> records;
    std::vector<TWebPunch> others = answer.OtherDays;
    for (const TWebPunch& punch : answer.Punches) {
        const QDateTime punched = ZonelessPunchTimeAsLocal(punch);
        const bool isOfRace = race.IsOfRace(punched, now) && now.secsTo(punched) < HalfDay;
        isOfRace ? records.push_back(ToRecord(punch)) : others.push_back(punch);
    }
    for (const TWebPunch& punch : others) {
        if (const auto record = AcceptOtherDayPunch(punch)) records.push_back(*record);
    }
    if (!StorePunchesForSending(records))
        return ReportFailure(MLText("Nicht gespeichert, wird wiederholt:") + ' ' +
                             QString::number(records.size()) + ' ' +
                             MLText(records.size() == 1 ? "Stempel" : "Stempels"));
    for (const TWebPunch& punch : others) seenOtherDays_.insert(WebPunchKey(punch));
    cfg_ = std::move(next);
    anzPunches_ += static_cast<int>(records.size());
}

bool TQVSpMonOnlineClientIPForm::IsRacePastMidnight(const QDateTime& now) const {
    return now.date() > cfg_.Start.date() && TRaceDay(*AktWK()).IsInRacePeriod(now);
}

TOnlineStempelRec TQVSpMonOnlineClientIPForm::ToRecord(const TWebPunch& punch) {
    return {.opTyp = DefinedOrDazeOpTyp(punch.CodeNr),
            .CodeNr = punch.CodeNr,
            .ChipNr = punch.ChipNr,
            .CodeTag = WochenTag(punch.Zeit.date()),
            .CodeZeit = TagesZeit(punch.Zeit.time())};
}

// Returns std::nullopt if a punch with another day's date is old. In the service's first answer,
// all such punches are old. A punch that first appears in a later answer was just made, at a
// control with a wrong date.
std::optional<TOnlineStempelRec>
TQVSpMonOnlineClientIPForm::AcceptOtherDayPunch(const TWebPunch& punch) {
    if (seenOtherDays_.contains(WebPunchKey(punch))) return {};
    const QDateTime now = QDateTime::currentDateTime(), punched = ZonelessPunchTimeAsLocal(punch);
    TOnlineStempelRec record = ToRecord(punch);
    const bool isRightDate = std::abs(now.secsTo(punched)) < HalfDay;
    const bool counts = hasAnswered_ && IsRecent(record.CodeZeit) &&
                        (!isRightDate || TRaceDay(*AktWK()).IsInRacePeriod(now));
    if (hasAnswered_ && !isRightDate) {
        LogWrongDateOnce(punch.CodeNr, MomentText(punched));
    } else if (!counts && !std::exchange(loggedOtherDays_[punch.CodeNr], true)) {
        WriteMsgLogLine(MLText(punched.date() == cfg_.Start.date()
                                   ? "Stempel vor der eingestellten Zeit zaehlen nicht:"
                                   : "Stempel von einem anderen Tag zaehlen nicht:") +
                        QString(" %1 (%2)").arg(punch.CodeNr).arg(MomentText(punched)));
    }
    if (!counts) return {};
    CorrectPunchDay(record);
    return record;
}

// Logs each part only once, since the service may repeat it in every cycle.
void TQVSpMonOnlineClientIPForm::LogUnreadableOnce(const QStringList& parts) {
    for (QString part : parts.mid(0, MostUnreadable)) {
        part.truncate(LongestLine);
        part.removeIf([](QChar c) { return !c.isPrint() || c == '\\'; });
        if (loggedUnreadable_.contains(part)) continue;
        loggedUnreadable_.insert(part);
        WriteMsgLogLine(MLText("Zeitformat fehlerhaft") + ' ' + part);
    }
}

// --- The end of a cycle ---

void TQVSpMonOnlineClientIPForm::EndRequestCycle() {
    IsWebReading = false;
    hasAnswered_ |= failure_.isEmpty();
    RefreshAutoTimer.start(fld_AutoInterval->Interval());
    UpdateWebControls();
    if (Service().HasUnits()) DazeAdvanceStart(cfg_);
    ChosenGroup().ShowStartingPoint(cfg_);
    WriteWebCfg();

    if (anzPunches_ > 0) clock_.Clear();
    if (!failure_.isEmpty()) {
        Progressbar->ProgressColor = FailedColor;
        Progressbar->setValue(Progressbar->maximum());
        Progressbar->SetStatusText({});
        ShowWebStatusMsg(failure_, false);
    } else if (anzPunches_ > 0) {
        ShowWebStatusMsg(MLText("Anzahl eingefuegte Stempel") + ": " + QString::number(anzPunches_),
                         false);
    } else {
        ShowWebStatusMsg(NoPunches, false);
        LogIfLongSilent(clock_, {});
    }
}

// If writing fails, only logs the error. When the window is opened again, it then fetches some
// punches a second time.
void TQVSpMonOnlineClientIPForm::WriteWebCfg() {
    if (writtenCfg_ == cfg_) return;
    try {
        IniFile ini(CfgFileName());
        Service().WriteCfg(ini, cfg_);
        ini.Save();
        writtenCfg_ = cfg_;
        isWriteFailing_ = false;
    } catch (const EFileError&) {
        if (!std::exchange(isWriteFailing_, true))
            WriteMsgLogLine(ErrorText(std::current_exception()));
    }
}
