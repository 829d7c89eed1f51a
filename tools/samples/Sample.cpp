#include "Sample.h"

std::map<std::string, Sample::Page>& Sample::all()
{
    static std::map<std::string, Page> pages;
    return pages;
}

Ref<TextField> Sample::label(std::string text, double x, double y)
{
    const Ref<TextField> label = addChild(make<TextField>(220, 26, std::move(text)));
    label->setPivotX(110);
    label->setPosition(x, y);
    label->setFont("Kelmara Text");
    label->setSize(17);
    label->setColor(0x4B2147);
    label->setTouchable(false);
    return label;
}
