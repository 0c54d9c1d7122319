// What a person is doing with the keys at this moment.
#pragma once

// Whether the Enter or blank that a form gets just now belongs to an entry: letters or digits came
// shortly before it. A box that has come up meanwhile is not what it is for.
bool IsKeyPartOfTyping();

// What is typed while a box comes up reaches nobody. Its first key may be the end of that.
void IgnoreTypingBriefly();
