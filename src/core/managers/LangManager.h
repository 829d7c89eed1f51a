#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "codec/Value.h"

#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

/// Finds the game's texts by key, in the player's language. A text can contain "%n" for a new line, "%0", "%1" … for
/// arguments, and "|c" or "|C" for "tap" or "Tap" ("click" or "Click" on a computer).
class LangManager : public Owner, public Current<LangManager> {
public:
    explicit LangManager(std::string locale = "");

    /// Returns a text with its arguments, as in `getLang("level_of", 3, 12)`, or the key if the text is missing.
    template <class... Arguments>
    std::string getLang(std::string_view key, const Arguments&... arguments) const
    {
        return getLang(key, std::vector<std::string>{Value(arguments).text()...});
    }
    std::string getLang(std::string_view key, const std::vector<std::string>& arguments) const;
    bool hasText(std::string_view key) const { return !findText(_locale, key).empty(); }
    /// Returns the text in this locale's language or, if it is missing there, in the player's.
    std::string getTextForLocale(const std::string& locale, std::string_view key) const;
    /// Like `getLang`, for a text that the caller already has.
    template <class... Arguments>
    std::string setKeywords(std::string_view text, const Arguments&... arguments) const
    {
        return insertArguments(std::string(text), {Value(arguments).text()...});
    }

    /// `locales` is a list of records with the `id` of a locale and its texts, `keys`.
    void loadLangObjects(const Value& locales);
    /// Replaces all texts of a locale; if that is empty, of the current one.
    void loadLangObject(const Value& bundle, std::string locale = "");
    /// Replaces the texts of a locale by those of a JSON file and makes it the current locale. `data` is the file's
    /// address as text, or its content as bytes.
    void loadLangJSON(const Owner& owner, const Value& data, std::string locale = "",
                      std::function<void()> onComplete = {});

    const std::string& locale() const { return _locale; }
    void setLocale(const std::string& locale);
    bool isLocaleSet() const { return !_locale.empty(); }
    /// Whether texts say "tap" instead of "click".
    void chooseTapOrClickWord(bool isMobile);

    /// Replaces `pattern` by `text` in all texts.
    void addPattern(const std::string& pattern, const std::string& text) { _patterns[pattern] = text; }
    void setSupportedLocales(const std::vector<std::string>& locales);
    const std::vector<std::string>& supportedLocales() const { return _supportedLocales; }

private:
    std::map<std::string, Value> _textsByLocale; // for each locale a record of its texts by key
    std::string _locale;
    std::vector<std::string> _supportedLocales;
    std::map<std::string, std::string> _patterns; // parts of texts and what replaces them
    bool _isMobile = false;
    std::string _clickWord, _capitalizedClickWord;

    std::string findText(const std::string& locale, std::string_view key) const;
    std::string insertArguments(std::string text, const std::vector<std::string>& arguments) const;
    /// Reads the words for "|c" and "|C" and the thousands separator from the current locale.
    void updateClickWordAndSeparator();
};
