#include "engine/sql/DefinitionTest.cpp"
