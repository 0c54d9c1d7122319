// Common functions for uploads to a report's web server.
#pragma once

#include "platform/network/FtpClient.h"

struct TWebServer;

TFtpClient CreateFtpClient(const TWebServer& server);
QString ConnectFailureText(TFtpResult result); // translated
// Call it in a worker thread. Returns false if the file can't be read or uploaded.
bool UploadFile(TFtpClient& ftp, const QString& fileName);
