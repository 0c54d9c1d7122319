// Sets options of libcurl for a request. Only the clients of the protocols include this header,
// since libcurl's header includes much of the system's.
#pragma once

#include "platform/network/Transfer.h"

#include <curl/curl.h>

template <class Option, class Value>
void TTransfer::Set(Option option, Value value) {
    if (setupResult_ == CURLE_OK) setupResult_ = curl_easy_setopt(curl_, option, value);
}
