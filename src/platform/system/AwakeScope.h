// While such an object exists, the PC doesn't fall asleep because nobody touches it. It still does
// when somebody closes it.
#pragma once

class TAwakeScope {
public:
    TAwakeScope() {
        if (count_++ == 0) SetStaysAwake(true);
    }
    ~TAwakeScope() {
        if (--count_ == 0) SetStaysAwake(false);
    }
    TAwakeScope(const TAwakeScope&) = delete;

private:
    static void SetStaysAwake(bool awake); // AwakeScopePosix.cpp, AwakeScopeWindows.cpp

    static inline int count_ = 0;
};
