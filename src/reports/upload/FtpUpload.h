// Common functions for uploads to a report's web server, in the background or with a progress box.
#pragma once

#include "platform/network/FtpClient.h"

struct TWebServer;

TFtpClient CreateFtpClient(const TWebServer& server);
QString ConnectFailureText(TFtpResult result); // translated
// Uploads a file under its name without the folder. Call it in a worker thread. Also returns false
// if the file can't be read.
bool UploadFile(TFtpClient& ftp, const QString& fileName);
