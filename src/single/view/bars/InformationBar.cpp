/*
 * Lays a developer text over a dark quad that setText() stretches to fit the new text.
 */
#include "view/bars/InformationBar.h"

#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

InformationBar::InformationBar()
    : _backdrop(addChild(make<Quad>(1, 1, 0))),
      _txtInformation(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("GameScreen.rigInfoTxt"))))
{
    setTouchable(false);
    _backdrop->setAlpha(0.45);
    _txtInformation->setHeight(_txtInformation->height() + 70);
}

void InformationBar::setText(const std::string& text)
{
    _txtInformation->setText(text);
    // The quad measures 1 by 1, so its scale equals its size in the bar's units.
    _backdrop->setScaleX(_txtInformation->width());
    _backdrop->setScaleY(_txtInformation->textBounds().bottom() + 6);
}
