#include "managers/LangManager.h"

#include "base/Missing.h"
#include "utils/LayoutManager.h"
#include "utils/StringUtil.h"

LangManager::LangManager(std::string locale) : _locale(std::move(locale)) {}

std::string LangManager::find(std::string_view key, const std::vector<std::string>& arguments) const
{
    const auto texts = _langBundles.find(_locale);
    const bool isThere = texts != _langBundles.end() && texts->second.contains(key);
    if (!isThere && texts != _langBundles.end())
        Missing::report("text", _locale + " " + std::string(key));
    std::string text = isThere ? fill(texts->second.find(key)->second, arguments) : "";
    text = StringUtil::replace(StringUtil::replace(text, "|c", _clickSmall), "|C", _clickCapital);
    return text.empty() ? std::string(key) : text;
}

/// From the last argument to the first, so that "%1" does not take a part of "%10".
std::string LangManager::fill(std::string text, const std::vector<std::string>& arguments) const
{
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
    if (!bundle.isRecord() || locale.empty())
        return;
    Texts texts;
    for (const auto& [key, text] : bundle.members())
        texts.emplace(key, text.text());
    _langBundles[locale] = std::move(texts);
}

void LangManager::setLocale(const std::string& locale)
{
    LayoutManager::USE_CHINESE = locale == "cn";
    _locale = locale;
    updateClickValues();
}

void LangManager::setMobile(bool isMobile)
{
    _isMobile = isMobile;
    updateClickValues();
}

void LangManager::updateClickValues()
{
    _clickCapital = getLang(_isMobile ? "Tap_key" : "Click_key");
    _clickSmall = getLang(_isMobile ? "tap_key" : "click_key");
}

void LangManager::setSupportedLocales(const std::vector<std::string>& locales)
{
    _supportedLocales.insert(_supportedLocales.end(), locales.begin(), locales.end());
}
