#include "services/olevents/OLolEventsCfg.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "services/link/ReplyLines.h"
#include "services/olevents/olEventsWKDaten.h"
#include "services/olevents/olEventsXMLEventlist.h"

TOLolEventsCfgForm::TOLolEventsCfgForm(QWidget* owner)
    : TKeyCfgForm(
          owner, {"OLolEventsCfgForm", 83310, "Token", "fld_olEvWKToken", "btn_TokenSuchen"},
          olEvWKDatenOrAbort(), olEvWKDatenOrAbort().Event, olEvWKDatenOrAbort().olEvWKToken) {}

TApiKeyEvent TOLolEventsCfgForm::RequestEventOrAbort(const QString& token) {
    TXMLImportolEvEvents reader(XMLTempFileFolder());
    const std::vector<TImportLine> events =
        ReadReplyLinesOrAbort(this, reader, olEvWKDatenOrAbort().olEvGetEventList(token));
    if (events.empty()) ShowFehlerAbort(this, "Falsches Format der Import-Datei");

    const TImportLine& line = events.front();
    TApiKeyEvent event{.IdNr = line.Int(olEvEventFeld::IdNr),
                       .Bez = line.Text(olEvEventFeld::Bez),
                       .Typ = line.Text(olEvEventFeld::Typ),
                       .Organiser = line.Text(olEvEventFeld::Club),
                       .NzDatum = XMLStrToDate(line.Text(olEvEventFeld::Datum))};
    event.SetNullZeit(XMLStrToTime(line.Text(olEvEventFeld::Zeit)));
    return event;
}
