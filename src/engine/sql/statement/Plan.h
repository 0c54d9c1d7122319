// The text that explains how a statement was executed. It is collected only on request.
#pragma once

#include <string>
#include <string_view>

namespace kartei {

class TKarteiPlan {
public:
    static constexpr int Width = 80;

    void Start(bool generatePlan); // also clears the text
    bool Wanted() const { return FWanted; }

    // Does nothing unless the plan is wanted. A long line is wrapped after a blank, comma or hyphen
    // outside quotes.
    void AddPlanLine(std::string_view text = {});
    const std::string& Text() const { return FText; } // each line ends with CR LF

private:
    bool FWanted = false;
    std::string FText;
};

} // namespace kartei
