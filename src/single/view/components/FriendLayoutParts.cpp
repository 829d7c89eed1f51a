/*
 * Builds parts for friends from the entries of a layout, which are looked up by the name of the
 * part. Photos start with a placeholder that is replaced when loading is done, and roundPhoto()
 * wraps photo() in a masked container. friendName() first checks whether the fonts can draw the
 * name and then shortens it until the whole phrase is large enough. addSignInButton() shows either
 * a message for offline players or a login button, depending on the connection.
 */
#include "view/components/FriendLayoutParts.h"

#include "display/Shape.h"
#include "events/OpenAlertEvent.h"
#include "managers/AssetsManager.h"
#include "managers/LangManager.h"
#include "services/CallsMap.h"
#include "services/Context.h"
#include "text/Utf8.h"
#include "utils/AlignUtil.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

namespace {

/// A text with a name can shrink to this part of its size; after that, the name is shortened.
constexpr double MIN_FONT_SCALE = 0.85;
constexpr size_t MIN_NAME_LENGTH = 6; // names are not shortened to fewer letters
constexpr const char* ELLIPSIS = "…";

/// False for an empty name and for one that consists of emojis, which our fonts do not contain.
bool isNameDrawable(TextField& field, std::string name)
{
    // Spaces have a width of their own, so a name of two emojis with a space between them would
    // otherwise pass as drawable. The field is used for measuring here, and the caller has to set
    // its text again.
    std::erase(name, ' ');
    field.setText(name);
    return field.textBounds().width > 0;
}

} // namespace

Ref<Image> FriendLayoutParts::photo(const std::string& name, const std::string& address) const
{
    const Ref<Image> photo = fittedImage(name, "anonymous");
    AssetsManager::current().loadPhoto(*photo, address, photo.get());
    return photo;
}

Ref<Container> FriendLayoutParts::roundPhoto(const std::string& name, const std::string& address, double radius) const
{
    const Ref<Container> holder = _view.addChild(make<Container>());
    // The inner parts use the same layout but add to the holder, so the photo gets its usual
    // place, and its bounds are in the coordinates in which the mask is drawn.
    const Rect place = FriendLayoutParts(*holder, _layout).photo(name, address)->bounds();
    const Ref<Shape> mask = make<Shape>();
    // The radius is limited to half the width, which gives a circle for a square photo: 40 wide
    // with a radius of 30 is drawn with 20.
    mask->addRoundedRectangle(place, std::min(radius, place.width / 2));
    holder->setMask(mask);
    return holder;
}

Ref<TextField> FriendLayoutParts::friendName(const std::string& name, const std::string& friendName,
                                             const NameFormatter& phrase) const
{
    // The phrase is built anew around each shortened name, so letters are taken from the name and
    // not from the words around it.
    const auto say = [&phrase](const std::string& shown) { return phrase ? phrase(shown) : shown; };
    const Ref<TextField> field = text(name, "");
    const std::string seen =
        isNameDrawable(*field, friendName) ? friendName : LangManager::current().getLang("friend_unnamed");
    field->setText(say(seen));
    std::u32string letters;
    // Cutting is done on whole code points, because cutting the UTF-8 bytes could split a
    // character.
    decodeUtf8(seen, letters);
    const double least = MIN_FONT_SCALE * field->size();
    // The fitted size is read again after each change of the text. The loop ends because every
    // pass removes at least one letter.
    for (double size = field->fittedFontSize(); size < least && letters.size() > MIN_NAME_LENGTH;
         size = field->fittedFontSize()) {
        // Cuts in proportion to what is lacking, and by at least a tenth. With a least size of 17,
        // 20 letters that fit at size 12 become 14 (20 * 12 / 17), while at 16.5 they become 18
        // (20 * 0.9).
        letters.resize(static_cast<size_t>(static_cast<double>(letters.size()) * std::min(0.9, size / least)));
        field->setText(say(StringUtil::rtrim(encodeUtf8(letters)) + ELLIPSIS));
    }
    return field;
}

Ref<Button> FriendLayoutParts::checkbox(const std::string& name, const std::string& label, Button::Action action) const
{
    const AssetsManager& assets = AssetsManager::current();
    // The style is looked up just for a checkbox with a label, so the layout needs a ".label"
    // entry in that case alone.
    return add(name, Button::createToggleButton(
                         assets.getTexture("panels/selectAllButtonUnchecked"),
                         assets.getTexture("panels/selectAllButtonChecked"), std::move(action), label,
                         label.empty() ? std::nullopt : std::optional(LayoutManager::askStyle(key(name + ".label")))));
}

Ref<ScrollContainer> FriendLayoutParts::scrollContainer(const std::string& name,
                                                        ScrollContainer::Direction direction) const
{
    const Rect window = LayoutManager::askRectangle(key(name));
    const Ref<ScrollContainer> list = _view.addChild(make<ScrollContainer>(window.width, window.height, direction));
    list->name = name;
    list->setPosition(window.x, window.y);
    if (direction == ScrollContainer::Direction::VERTICAL)
        list->setThumb(make<NineSlice>(AssetsManager::current().getTexture("panels/scrollerPointer")));
    return list;
}

void FriendLayoutParts::addSignInButton(const std::function<void()>& closeHost) const
{
    const LangManager& texts = LangManager::current();
    if (!Context::isOnline())
        return void(text("txtOffline", texts.getLang("highScores_offline")));
    text("txtFacebook", texts.getLang("highScores_facebook"));
    const Ref<Button> facebook =
        button("facebookButton", "facebookButton", texts.getLang("button_facebook"), [closeHost] {
            // The connection is checked again at the tap, as it can be lost after the button was
            // created. The panel then stays open and an alert is shown.
            if (!Context::isOnline())
                return Context::dispatcher().send(OpenAlertEvent::SERVER_ERROR_ALERT,
                                                  {.initObj = {.error = "alert_serverError_offline"}});
            closeHost();
            CallsMap::current().loginUser();
        });
    AssetsManager::current().addFBLogo(*facebook, {77, 77}, {32, 27});
    if (Context::isRegisteredGuest())
        image("coinSymbol", "fbCoin")->setTouchable(false);
}
