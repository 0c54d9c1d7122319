// What uploads to a report's web server share, whether somebody watches them or not.
#pragma once

#include "platform/network/FtpClient.h"

struct TWebServer;

TFtpClient CreateFtpClient(const TWebServer& server);
QString ConnectFailureText(TFtpResult result); // translated
// For a worker. Under its name without the folder; false also when the file can't be read.
bool UploadFile(TFtpClient& ftp, const QString& fileName);
