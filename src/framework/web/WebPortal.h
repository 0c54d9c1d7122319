// What the main window asks of the link between the open competition and an online service. The
// shell and the services do not know each other; src/app/ puts the links in here.
#pragma once

#include <QString>

#include <functional>
#include <memory>

enum TPortal { ptEventor, ptOris, ptolEvents, ptOResults, PortalCount };

class IWebPortal {
public:
    virtual ~IWebPortal() = default;

    virtual bool HasCfgTable() const = 0; // the competition has settings for the service
    virtual bool IsLinked() const = 0; // and belongs to one of its events
    // Whether clubs and runners can be downloaded into the archive.
    virtual bool HasArchivDownloads() const { return true; }
    virtual bool IsTestServer() const { return false; }
};

// Makes the link for a competition's folder. It is made anew for each competition that is opened.
using TPortalFactory = std::function<std::unique_ptr<IWebPortal>(const QString& wkVerz)>;
TPortalFactory SetPortalFactory(TPortal portal, TPortalFactory create); // returns the former one
// Null without a factory.
std::unique_ptr<IWebPortal> CreatePortal(TPortal portal, const QString& wkVerz);
