#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// All texts of the game, by key, in the language that the player chose. Texts may hold "%n" for a new line, "%0", "%1"
/// … for what is filled in, and "|c" or "|C" for the word for a tap.
class LangManager : public Owner, public Current<LangManager> {
public:
    explicit LangManager(std::string locale = "");

    /// `getLang("level_of", 3, 12)`. A text that is missing shows its key.
    template <class... Arguments>
    std::string getLang(std::string_view key, const Arguments&... arguments) const
    {
        return getLang(key, std::vector<std::string>{Value(arguments).text()...});
    }
    std::string getLang(std::string_view key, const std::vector<std::string>& arguments) const;
    bool hasLang(std::string_view key) const { return !find(_locale, key).empty(); }
    /// In another language than the present one.
    std::string getLangIn(const std::string& locale, std::string_view key) const;
    /// Fills any text in the same way.
    template <class... Arguments>
    std::string setKeywords(std::string_view text, const Arguments&... arguments) const
    {
        return fill(std::string(text), {Value(arguments).text()...});
    }

    /// A list of records: the locale's id and its texts by key.
    void loadLangObjects(const Value& locales);
    /// The texts of one locale, of the present one when none is named, in the place of its old ones.
    void loadLangObject(const Value& bundle, std::string locale = "");
    /// The same from a JSON file: its address as text, or the file itself as bytes. Its language becomes the present
    /// one.
    void loadLangJSON(const Owner& owner, const Value& data, std::string locale = "",
                      std::function<void()> onComplete = {});

    const std::string& locale() const { return _locale; }
    void setLocale(const std::string& locale);
    bool isLocaleSet() const { return !_locale.empty(); }
    /// Players tap here; elsewhere they click.
    void setMobile(bool isMobile);

    /// A word of our own that stands for another text.
    void addPattern(const std::string& pattern, const std::string& text) { _patterns[pattern] = text; }
    void setSupportedLocales(const std::vector<std::string>& locales);
    const std::vector<std::string>& supportedLocales() const { return _supportedLocales; }

private:
    std::map<std::string, Value> _langBundles; // records of texts by key, as they came
    std::string _locale;
    std::vector<std::string> _supportedLocales;
    std::map<std::string, std::string> _patterns;
    bool _isMobile = false;
    std::string _clickSmall, _clickCapital;

    std::string find(const std::string& locale, std::string_view key) const;
    std::string fill(std::string text, const std::vector<std::string>& arguments) const;
    /// Those that others use again and again.
    void readWords();
};
