/*
 * Stores texts per locale as whole records and turns a key into the finished text. A lookup goes
 * through `findText`, then `insertArguments` fills in patterns, line breaks and arguments, and
 * `getLang` adds the click words last. These words and the digit separator are copies taken from
 * the current locale's texts by `setLocale` and `chooseTapOrClickWord`, so the texts have to be
 * loaded before those calls.
 */
#include "managers/LangManager.h"

#include "base/Missing.h"
#include "codec/Json.h"
#include "managers/AssetsManager.h"
#include "utils/LayoutManager.h"
#include "utils/LogUtil.h"
#include "utils/StringUtil.h"

LangManager::LangManager(std::string locale) : _locale(std::move(locale)) {}

std::string LangManager::getLang(std::string_view key, const std::vector<std::string>& arguments) const
{
    std::string text = findText(_locale, key);
    if (text.empty()) {
        Missing::report("text", _locale + " " + std::string(key));
        return std::string(key);
    }
    text = insertArguments(std::move(text), arguments);
    text = StringUtil::replace(StringUtil::replace(text, "|c", _clickWord), "|C", _capitalizedClickWord);
    // The text can become empty here, for example if it is just "|c" and no click word has been
    // read; the key is shown then too.
    return text.empty() ? std::string(key) : text;
}

std::string LangManager::getTextForLocale(const std::string& locale, std::string_view key) const
{
    // An empty text counts as missing. The fallback through `getLang` ends with the key if the
    // player's locale lacks the text too.
    std::string text = findText(locale, key);
    return text.empty() ? getLang(key) : insertArguments(std::move(text), {});
}

std::string LangManager::findText(const std::string& locale, std::string_view key) const
{
    const auto texts = _textsByLocale.find(locale);
    return texts == _textsByLocale.end() ? "" : texts->second[key].text();
}

/// Inserts the last argument first: otherwise "%1" would also replace the beginning of "%10".
std::string LangManager::insertArguments(std::string text, const std::vector<std::string>& arguments) const
{
    // Patterns come first, so their replacements may themselves contain "%n" or "%0". With the
    // arguments "A" and "B", "%1 of %0" becomes "B of %0" and then "B of A".
    for (const auto& [pattern, replacement] : _patterns)
        text = StringUtil::replace(text, pattern, replacement);
    text = StringUtil::replace(text, "%n", "\n");
    for (size_t i = arguments.size(); i-- > 0;)
        text = StringUtil::replace(text, "%" + std::to_string(i), arguments[i]);
    return text;
}

void LangManager::loadLangObjects(const Value& locales)
{
    for (const Value& record : locales.items())
        loadLangObject(record["keys"], record["id"].text());
}

void LangManager::loadLangObject(const Value& bundle, std::string locale)
{
    if (locale.empty())
        locale = _locale;
    // Only records are stored, since `findText` looks up keys in them.
    if (!bundle.isRecord() || locale.empty())
        return;
    _textsByLocale[locale] = bundle;
}

void LangManager::loadLangJSON(const Owner& owner, const Value& data, std::string locale,
                               std::function<void()> onComplete)
{
    if (locale.empty())
        locale = _locale;
    if (!data || locale.empty())
        return;
    // The locale is captured by value, so a `setLocale` during loading doesn't change where the
    // texts go. The caller's lifetime only guards `onComplete`: the texts are taken even if the
    // caller is gone.
    const auto take = [this, life = owner.lifetime(), locale, onComplete](const std::string& file) {
        const auto texts = Json::read(file);
        if (!texts || !texts->isRecord())
            return LogUtil::log("These are no texts: " + locale);
        loadLangObject(*texts, locale);
        _locale = locale;
        if (onComplete && !life.hasEnded())
            onComplete();
    };
    // Content is taken at once, so `onComplete` can run before this method returns; with an
    // address it waits for `loadData`.
    if (data.isText())
        AssetsManager::current().loadData(*this, data.text(), take);
    else
        take(data.text());
}

void LangManager::setLocale(const std::string& locale)
{
    LayoutManager::USE_CHINESE = locale == "cn";
    // Must precede the update, which reads from `_locale`.
    _locale = locale;
    updateClickWordAndSeparator();
}

void LangManager::chooseTapOrClickWord(bool isMobile)
{
    _isMobile = isMobile;
    updateClickWordAndSeparator();
}

void LangManager::updateClickWordAndSeparator()
{
    const std::string separator = findText(_locale, "digit_separator");
    StringUtil::DIGIT_SEPARATOR = separator.empty() ? "," : separator;
    _capitalizedClickWord = findText(_locale, _isMobile ? "Tap_key" : "Click_key");
    _clickWord = findText(_locale, _isMobile ? "tap_key" : "click_key");
}

void LangManager::setSupportedLocales(const std::vector<std::string>& locales)
{
    _supportedLocales.insert(_supportedLocales.end(), locales.begin(), locales.end());
}
