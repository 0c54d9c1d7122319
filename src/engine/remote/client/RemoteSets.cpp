#include "engine/expression/ExprPacking.h"
#include "engine/remote/client/RemoteCursor.h"

namespace kartei {

namespace {

// A condition that the server evaluates. The client accepts all records.
class TServerFilter final : public TKarteiFilter {
public:
    explicit TServerFilter(bool useExistingBitmaps) : TKarteiFilter(useExistingBitmaps) {}

    void Update(bool) override {}
    bool PassesRecord(const std::uint8_t*, int) override { return true; }
};

} // namespace

// If the request fails, the next request first sets the server's index, range and filters again.
TKarteiUnpacker
TKarteiRemoteCursor::CallChangingFilters(const std::function<TKarteiUnpacker()>& request) {
    TKarteiScopeGuard doubt([&] { FSetsInDoubt = true; });
    TKarteiUnpacker reply = request();
    doubt.Dismiss();
    return reply;
}

void TKarteiRemoteCursor::RestoreServerIndexAndFilters() {
    if (!FSetsInDoubt || FSession.IsAnswering()) return;
    FSetsInDoubt = false;
    FServerPositionDiffers = true;
    TKarteiScopeGuard doubt([&] { FSetsInDoubt = true; });
    if (!IsPhysicalNavigation()) CallWithPosition({REQUEST_SETINDEXNAME}, IndexName());
    for (; !FFiltersToDrop.empty(); FFiltersToDrop.pop_back()) {
        try {
            CallWithPosition({REQUEST_DROPFILTER}, FFiltersToDrop.back());
        } catch (const EKarteiEngineError& e) {
            if (e.ErrorCode != KARTEI_NOSUCHFILTER) throw;
        }
    }
    RangeInEffect() ? CallWithPosition({REQUEST_SETRANGE}, FRange)
                    : CallWithPosition({REQUEST_RESETRANGE});
    for (const TKarteiFilter* filter : FFilters) {
        CallWithPosition({filter->IsActive ? REQUEST_ACTIVATEFILTER : REQUEST_DEACTIVATEFILTER},
                         FFilterIDs.at(filter->Handle()));
    }
    doubt.Dismiss();
}

// Index and range

void TKarteiRemoteCursor::SetIndexPos(int indexPos) {
    if (indexPos == IndexPos()) return;
    // Rejects the text index: it has no name, which the request needs.
    if (indexPos > IndexCount()) FSession.Raise(KARTEI_REMOTEINVREQUEST);
    const std::string name = Keys(indexPos).Definition().IndexName.Str();
    TKarteiUnpacker reply =
        CallChangingFilters([&] { return CallWithPosition({REQUEST_SETINDEXNAME}, name); });
    TKarteiScopeGuard restoreIndex([&, before = IndexPos()] {
        SelectIndexPos(before);
        FSetsInDoubt = true;
    });
    SelectIndexPos(indexPos);
    UnpackState(reply);
    restoreIndex.Dismiss();
    FRangeInEffect = false;
}

// Sends an open end as the lowest or highest key, because the request needs both ends.
void TKarteiRemoteCursor::SetRange(bool keysProvided, const std::uint8_t* begin,
                                   int beginFieldCount, const std::uint8_t* end,
                                   int endFieldCount) {
    if (IsPhysicalNavigation()) return; // there are no keys
    TRange range = {TKarteiBytes(KeySize()), TKarteiBytes(KeySize()), begin ? beginFieldCount : 0,
                    end ? endFieldCount : 0};
    MakeRangeKey(keysProvided, begin, beginFieldCount, false, range.Begin.data());
    MakeRangeKey(keysProvided, end, endFieldCount, true, range.End.data());
    TKarteiUnpacker reply =
        CallChangingFilters([&] { return CallWithPosition({REQUEST_SETRANGE}, range); });
    FRange = std::move(range);
    FRangeInEffect = true;
    UnpackState(reply);
}

void TKarteiRemoteCursor::ResetRange() {
    TKarteiUnpacker reply =
        CallChangingFilters([&] { return CallWithPosition({REQUEST_RESETRANGE}); });
    FRangeInEffect = false;
    UnpackState(reply);
}

// Filters

void TKarteiRemoteCursor::PackFilterOptions(TKarteiPacker& out, bool useExisting,
                                            bool calculateCosts) const {
    out.Pack(useExisting);
    if (out.PeerVersion() < ShortFilterVersion) out.Pack(std::uint8_t(0));
    out.Pack(calculateCosts);
}

int TKarteiRemoteCursor::RegisterFilter(std::unique_ptr<TKarteiFilter> filter, int remoteID) {
    const int handle = TKarteiCursor::RegisterFilter(std::move(filter));
    FFilterIDs[handle] = remoteID;
    return handle;
}

int TKarteiRemoteCursor::AddFilter(std::unique_ptr<TKarteiFilter> filter) {
    const int remoteID = Call({REQUEST_ADDCALLBACKFILTER}, [&](TKarteiPacker& out) {
                             PackFilterOptions(out, filter->UseExistingBitmaps, true);
                         }).Get<int>();
    FSession.SetFilter(FRemoteID, std::bind_front(&TKarteiRemoteCursor::RecordPassesFilters, this));
    return RegisterFilter(std::move(filter), remoteID);
}

int TKarteiRemoteCursor::AddCondition(std::unique_ptr<TKarteiExprToken> filterTokens,
                                      const TKarteiFilterOptions& options) {
    const auto [remoteID, level] =
        Call({REQUEST_ADDEXPRFILTER}, [&](TKarteiPacker& out) {
            out.Pack(
                SizedBlock(PackExprTokens(filterTokens.get(), ExprNumberingOf(out.PeerVersion()))),
                true);
            PackFilterOptions(out, options.UseExisting, options.CalculateCosts);
        }).Get<int, std::uint8_t>();
    auto filter = std::make_unique<TServerFilter>(options.UseExisting);
    filter->OptimizeLevel = level <= olFull ? TKarteiOptimizeLevel(level) : olNone;
    return RegisterFilter(std::move(filter), remoteID);
}

// The server asks about a record without naming the filter, so the record must pass all active
// filters.
bool TKarteiRemoteCursor::RecordPassesFilters(const TKarteiFilterQuestion& question) {
    if (FFilterFailure || std::ssize(question.Record) != RecordSize()) return false;
    try {
        return std::ranges::all_of(FFilters, [&](TKarteiFilter* filter) {
            return !filter->IsActive ||
                   filter->PassesRecord(question.Record.data(), question.RecordNumber);
        });
    } catch (const EKarteiEngineError& e) {
        // If the record was deleted during the check, the filter hasn't failed.
        if (e.ErrorCode != KARTEI_KEYORRECDELETED) FFilterFailure = std::current_exception();
    } catch (...) {
        FFilterFailure = std::current_exception();
    }
    return false;
}

// Activates the filters one by one. A single request for all would include filters left over from
// failed requests.
void TKarteiRemoteCursor::ActivateFilter(int filterHandle) {
    const std::vector<TKarteiFilter*> filters = FiltersOf(filterHandle);
    RestoreServerIndexAndFilters();
    TKarteiScopeGuard deactivate([&] {
        for (TKarteiFilter* filter : filters) filter->IsActive = false;
        UpdateFiltersInEffect();
        FSetsInDoubt = true;
        if (FSession.Connected()) SyncServerPosition();
    });
    FFilterExecutionTime = 0;
    for (TKarteiFilter* filter : filters) {
        filter->IsActive = true;
        TKarteiUnpacker reply =
            CallWithPosition({REQUEST_ACTIVATEFILTER}, FFilterIDs.at(filter->Handle()));
        double seconds = 0;
        reply.Unpack(Since(FilterTimeVersion, seconds));
        FFilterExecutionTime += seconds;
        UnpackState(reply);
    }
    UpdateFiltersInEffect();
    deactivate.Dismiss();
}

// Changes the filter on the client first. If the request to the server fails, the cursor's next
// request repeats it.
void TKarteiRemoteCursor::DeactivateOrDropFilter(int filterHandle, bool drop) {
    for (TKarteiFilter* filter : FiltersOf(filterHandle)) {
        const int handle = filter->Handle(), remoteID = FFilterIDs.at(handle);
        const bool hasAnswered =
            std::exchange(filter->IsActive, false) && filter->IsCallbackFilter();
        UpdateFiltersInEffect();
        TKarteiScopeGuard dropLater([&] {
            if (drop) FFiltersToDrop.push_back(remoteID);
        });
        if (drop) {
            FFilterIDs.erase(handle);
            UnregisterFilter(*filter);
        }
        TKarteiUnpacker reply = CallChangingFilters([&] {
            return CallWithPosition({drop ? REQUEST_DROPFILTER : REQUEST_DEACTIVATEFILTER},
                                    remoteID);
        });
        dropLater.Dismiss();
        UnpackState(reply);
        // The server asks the client once per record, for all callback filters together. One of
        // them is now inactive, so the former answers may be wrong: makes the server ask again.
        if (hasAnswered && HasActiveCallbackFilter()) {
            FSetsInDoubt = true;
            SyncServerPosition();
        }
    }
}

} // namespace kartei
