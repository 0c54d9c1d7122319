#include "engine/transfer/StreamsTest.cpp"
