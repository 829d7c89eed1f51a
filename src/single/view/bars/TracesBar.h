#pragma once

#include "time/Timer.h"
#include "view/bars/InformationBar.h"

#include <functional>

/// Tells developers what the board is doing and what it waits for.
class TracesBar : public InformationBar {
public:
    /// `report` returns the text, which is updated twice a second.
    explicit TracesBar(std::function<std::string()> report) : _report(std::move(report))
    {
        updateText();
        _timer = repeat(500ms, &TracesBar::updateText);
    }

private:
    const std::function<std::string()> _report;
    Timer _timer;

    void updateText() { setText(_report()); }
};
