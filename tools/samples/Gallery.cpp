/*
 * Shows a title bar with one sample below it and replaces the sample when the page changes. Taps
 * and keys lead to turnPages(), which finds the neighbor of the current name in the list of pages
 * and passes it to show().
 */
#include "Gallery.h"

#include "display/Quad.h"
#include "touch/Touch.h"

Gallery::Gallery(const std::string& firstPage)
{
    addChild(make<Quad>(Sample::WIDTH, Sample::HEIGHT + BAR_HEIGHT, 0xFFF8E6));
    const Ref<Quad> bar = addChild(make<Quad>(Sample::WIDTH, BAR_HEIGHT, 0x0F7490));
    _title = addChild(make<TextField>(Sample::WIDTH, BAR_HEIGHT));
    _title->setFont("Kelmara Display");
    _title->setSize(24);
    _title->setColor(0xFFF8E6);
    // The title covers the bar, so it must let touches through to the bar's listener.
    _title->setTouchable(false);
    bar->addListener<TouchEvent>(TouchEvent::TOUCH, *this, [this](const TouchEvent& event) {
        if (const Touch* touch = event.findTouch(*this, Touch::Phase::ENDED))
            turnPages(touch->position.x < Sample::WIDTH / 2 ? -1 : 1);
    });
    listen(Application::current(), KeyEvent::KEY_DOWN, &Gallery::onKey);
    show(firstPage);
}

void Gallery::show(const std::string& name)
{
    // There is no sample yet when the constructor calls this.
    if (_sample)
        _sample->dispose();
    _name = name;
    const Sample::Page& page = Sample::pages().at(name);
    _title->setText("‹   " + name + ": " + page.title + "   ›");
    _sample = addChild(page.make());
    _sample->setY(BAR_HEIGHT);
    _sample->setClip(Rect{0, 0, Sample::WIDTH, Sample::HEIGHT});
}

void Gallery::turnPages(int pages)
{
    const auto& all = Sample::pages();
    // Adding the size keeps the sum from being negative: with 5 pages, one back from the first is
    // 0 - 1 + 5 = 4, the last page.
    const auto place = std::distance(all.begin(), all.find(_name)) + pages + static_cast<ptrdiff_t>(all.size());
    show(std::next(all.begin(), place % static_cast<ptrdiff_t>(all.size()))->first);
}

void Gallery::onKey(const KeyEvent& event)
{
    if (event.code == KeyEvent::BACK)
        Application::current().exit();
    else if (event.code == KeyEvent::RIGHT)
        turnPages(1);
    else if (event.code == KeyEvent::LEFT)
        turnPages(-1);
}
