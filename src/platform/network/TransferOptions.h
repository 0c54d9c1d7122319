// Options of the library for a request. Only the clients of the protocols include this: the
// library's header brings much of the system along.
#pragma once

#include "platform/network/Transfer.h"

#include <curl/curl.h>

template <class Option, class Value>
void TTransfer::Set(Option option, Value value) {
    if (setupResult_ == CURLE_OK) setupResult_ = curl_easy_setopt(curl_, option, value);
}
