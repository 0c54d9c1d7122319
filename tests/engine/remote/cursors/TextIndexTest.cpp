#include "engine/fulltext/TextIndexTest.cpp"
