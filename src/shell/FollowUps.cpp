#include "shell/FollowUps.h"

#include <algorithm>
#include <iterator>

namespace {

// clang-format off
constexpr TFollowUp FollowUps[]{
    {2010015, "TQVRptMldImportForm", "miMldImport"},
    {2150001, "TQVRptMldImportStreckenForm", "miMldImportStrecken"},
    {2180001, "TQVRptMldImportFinForm", "miMldImportFin"},
    {2220001, "TQVRptMldImportChipnrForm", "miMldImportChipNr"},
    {3080002, "TQVRptBahnVerteilungPruefenForm", "miBahnVerteilung", TFollowUp::ReplaceOpenOne},
    {3100001, "TQVRptBahnImportForm", "miBahnImport"},
    {3110001, "TQVRptBahnVerteilungImportForm", "miBahnVerteilungImport"},
    {4010001, "TQVRptStlOrganisationKatForm", "miStlOrganisationKategorien", TFollowUp::ReplaceOpenOne},
    {4010002, "TQVRptStlOrganisationKatPruefenForm", "miStlOrganisationKategorien", TFollowUp::ReplaceOpenOne},
    {4070001, "TQVRptStlErstellenKatPruefenForm", "miStlErstellenKategorien", TFollowUp::ReplaceOpenOne},
    {4070002, "TQVRptStlErstellenKatForm", "miStlErstellenKategorien", TFollowUp::ReplaceOpenOne},
    {4160001, "TQVRptStlNotstartForm", "miStlNotstart", TFollowUp::ReplaceOpenOne},
    {4210001, "TQVRptStlRestartForm", "miStlNeustart", TFollowUp::ReplaceOpenOne},
    {4210002, "TQVRptStlRestartBerechnenForm", "miStlNeustart", TFollowUp::ReplaceOpenOne, IFensterListe::faWork},
    {5070005, "TQVRptZielChipsCodeKontrolleForm", "miZielChipsAuswerten", TFollowUp::ReplaceOpenOne},
    {5070006, "TQVRptZielChipsPostenWertenForm", "miZielChipsAuswerten", TFollowUp::ReplaceOpenOne},
    {5090001, "TQVRptZielSIStationenStempelForm", "miZielSIStationenAuswerten", TFollowUp::OpenAnother},
    {5090002, "TQVRptZielSIStationenForm", "miZielSIStationenAuswerten", TFollowUp::OpenAnother},
    {6030001, "TQVRptSpFunkpostenForm", "miSpFunkposten", TFollowUp::ReplaceOpenOne},
    {7020001, "TQVRptImportKategorienForm", "miImportKategorien"},
    {7030001, "TQVRptImportClubsForm", "miImportClubs"},
    {7040001, "TQVRptImportTeilnehmerForm", "miImportTeilnehmer"},
    {8100001, "TOLRptArchivImportTeilnehmerForm", "miArchivImportTeilnehmer"},
    {8110001, "TOLRptArchivImportKategorienForm", "miArchivImportKategorien"},
    {8120001, "TOLRptArchivImportClubsForm", "miArchivImportClubs"},
    {83020001, "TQVRptEventorDownloadKatForm", "miEventorDownloadKat"},
    {83030001, "TQVRptEventorDownloadMldForm", "miEventorDownloadMld"},
    {83040001, "TOLRptEventorDownloadArchivClubsForm", "miEventorDownloadArchivClub"},
    {83050001, "TOLRptEventorDownloadArchivTeilnForm", "miEventorDownloadArchivTeiln"},
    {83080001, "TQVRptEventorDownloadStreckenForm", "miEventorDownloadStrecken"},
    {83220001, "TQVRptOrisDownloadKatForm", "miOrisDownloadKat"},
    {83230001, "TQVRptOrisDownloadMldForm", "miOrisDownloadMld"},
    {83240001, "TOLRptOrisDownloadArchivClubsForm", "miOrisDownloadArchivClub"},
    {83250001, "TOLRptOrisDownloadArchivTeilnForm", "miOrisDownloadArchivTeiln"},
    {83280001, "TQVRptOrisDownloadStreckenForm", "miOrisDownloadStrecken"},
    {83320001, "TQVRptolEventsDownloadKatForm", "miolEventsDownloadKat"},
    {83330001, "TQVRptolEventsDownloadMldForm", "miolEventsDownloadMld"},
    {83390001, "TQVRptolEventsDownloadStreckenForm", "miolEventsDownloadStrecken"},
};

// Reports by club: entries, fees, start list and results.
constexpr int MailReports[]{2010203, 2010210, 4090202, 5500200};
// clang-format on

} // namespace

std::span<const TFollowUp> AllFollowUpWindows() {
    return FollowUps;
}

const TFollowUp* FindFollowUpWindow(int code) {
    const auto* found = std::find_if(std::begin(FollowUps), std::end(FollowUps),
                                     [=](const TFollowUp& f) { return f.Code == code; });
    return found == std::end(FollowUps) ? nullptr : found;
}

bool CanMailReportToClubs(int code) {
    return std::find(std::begin(MailReports), std::end(MailReports), code) != std::end(MailReports);
}
