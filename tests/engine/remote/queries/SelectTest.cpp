#include "engine/query/SelectTest.cpp"
