// The one place where 8-bit text becomes Unicode and back.
//
// 8-bit text exists only inside the table engine, in settings files and in files whose format asks
// for it. Its code page is one of the single-byte Windows pages: 874 and 1250 to 1258.
#pragma once

#include <string>
#include <string_view>

// The default code page of the functions below: the system's on Windows and 1252 elsewhere, unless
// the program sets another one. All these functions treat an unknown code page as 1252.
int AnsiCodePage();
void SetAnsiCodePage(int codePage);
bool IsAnsiCodePage(int codePage);

std::u16string AnsiToUnicode(std::string_view text, int codePage = AnsiCodePage());

// A letter outside the code page becomes its base letter ("ř" is "r" in 1252), never "?". Cyrillic
// and Greek are transcribed as in passports ("Жуков" is "Zhukov"), so a text can get longer.
// Characters that have neither form (Chinese, emoji) are left out.
std::string UnicodeToAnsi(std::u16string_view text, int codePage = AnsiCodePage());

// Returns whether the code page has every letter of the text.
bool FitsAnsi(std::u16string_view text, int codePage = AnsiCodePage());

// Each ill-formed part becomes U+FFFD.
std::u16string Utf8ToUnicode(std::string_view text);
std::string UnicodeToUtf8(std::u16string_view text);

inline std::string AnsiToUtf8(std::string_view text) {
    return UnicodeToUtf8(AnsiToUnicode(text));
}
inline std::string Utf8ToAnsi(std::string_view text) {
    return UnicodeToAnsi(Utf8ToUnicode(text));
}
