#pragma once

#include "Sample.h"
#include "app/Application.h"

/// Shows one sample page at a time. The arrow keys and taps on the title bar change the page.
class Gallery : public Container {
public:
    static constexpr double BAR_HEIGHT = 44;

    explicit Gallery(const std::string& firstPage);

private:
    std::string _name;
    Ref<TextField> _title;
    Ref<Sample> _sample;

    void show(const std::string& name);
    void turnPages(int pages);
    void onKey(const KeyEvent& event);
};
