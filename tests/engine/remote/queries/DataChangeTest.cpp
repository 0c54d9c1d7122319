#include "engine/query/DataChangeTest.cpp"
