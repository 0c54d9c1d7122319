// Sets options of libcurl for a request. Include this header only in the clients of the protocols,
// since libcurl's header includes many system headers.
#pragma once

#include "platform/network/Transfer.h"

#include <curl/curl.h>

template <class Option, class Value>
void TTransfer::Set(Option option, Value value) {
    if (setupResult_ == CURLE_OK) setupResult_ = curl_easy_setopt(curl_, option, value);
}
