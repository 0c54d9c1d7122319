#include "engine/query/ResultTest.cpp"
