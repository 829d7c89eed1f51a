#include "view/bars/InformationBar.h"

#include "utils/DisplayUtil.h"
#include "utils/LayoutManager.h"

InformationBar::InformationBar()
    : _backdrop(addChild(make<Quad>(1, 1, 0))),
      _text(addChild(DisplayUtil::createTextFieldFromStyle(LayoutManager::askStyle("GameScreen.rigInfoTxt"))))
{
    setTouchable(false);
    _backdrop->setAlpha(0.45);
    _text->setHeight(_text->height() + 70);
}

void InformationBar::setText(const std::string& text)
{
    _text->setText(text);
    _backdrop->setScaleX(_text->width());
    _backdrop->setScaleY(_text->textBounds().bottom() + 6);
}
