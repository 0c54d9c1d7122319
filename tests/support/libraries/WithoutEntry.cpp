// A library that has none of the entries that the program looks for.
extern "C" void SomethingElse() {}
