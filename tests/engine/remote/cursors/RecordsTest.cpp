#include "engine/cursor/RecordsTest.cpp"
