// The main window's interface to the online services. src/app/ registers a factory for each service
// here, so that the main window doesn't depend on them.
#pragma once

#include <QString>

#include <functional>
#include <memory>

enum TPortal { ptEventor, ptOris, ptolEvents, ptOResults, PortalCount };

class IWebPortal {
public:
    virtual ~IWebPortal() = default;

    virtual bool HasCfgTable() const = 0; // the competition has settings for the service
    virtual bool IsLinked() const = 0;    // the competition belongs to an event of the service
    // Returns whether the service offers clubs and runners for the archive.
    virtual bool HasArchivDownloads() const { return true; }
    virtual bool IsTestServer() const { return false; }
};

// Creates the portal for a competition that is opened.
using TPortalFactory = std::function<std::unique_ptr<IWebPortal>(const QString& wkVerz)>;
// Returns the previous factory.
TPortalFactory SetPortalFactory(TPortal portal, TPortalFactory create);
// Returns null if the portal has no factory.
std::unique_ptr<IWebPortal> CreatePortal(TPortal portal, const QString& wkVerz);
