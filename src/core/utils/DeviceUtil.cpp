/*
 * Works out the platform, the device type and the presence of a notch from the device record. The
 * queries read a fresh record through getMobileDeviceInfo, and nothing is kept between calls
 * except a constant table of labels. Both notch checks lead to getIPhoneModel, whose answer
 * notchOffset turns into a shift for views in portrait.
 */
#include "utils/DeviceUtil.h"

#include "utils/AlignUtil.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>

namespace {

#ifdef NDEBUG
constexpr const char* RUNTIME = "native";
#else
constexpr const char* RUNTIME = "native Debug"; // marks error reports of developers
#endif

std::string toLower(std::string text)
{
    // std::tolower is undefined for negative characters, so they have to be unsigned here.
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return static_cast<char>(std::tolower(c)); });
    return text;
}

template <size_t N>
bool containsAny(const std::string& text, const char* const (&words)[N])
{
    return std::ranges::any_of(words, [&text](const char* word) { return text.find(word) != text.npos; });
}

int longerScreenSide()
{
    const DeviceRecord device = DeviceUtil::getMobileDeviceInfo();
    return std::max(device.width, device.height);
}

} // namespace

DeviceRecord DeviceUtil::getMobileDeviceInfo()
{
    return DeviceInfo::exists() ? DeviceInfo::current().read() : DeviceRecord();
}

std::string DeviceUtil::getPlatform()
{
    const std::string system = getMobileDeviceInfo().systemDescription;
    // The words for iOS are tried first. A description with neither these nor "Linux", even an
    // empty one, counts as iOS.
    if (containsAny(toLower(system), {"iphone", "ipad", "ios"}))
        return IOS_SYSTEM;
    return system.find("Linux") != system.npos ? ANDROID_SYSTEM : IOS_SYSTEM;
}

std::string DeviceUtil::getMobileDeviceType(double fullScreenWidth, double fullScreenHeight)
{
    // The diagonal in pixels divided by the density gives inches: 1080 by 1920 at 400 dots per
    // inch is about 5.5, a phone. Exactly 6 is a tablet.
    const double inches = std::hypot(fullScreenWidth, fullScreenHeight) / getMobileDeviceInfo().dotsPerInch;
    return inches < PHONE_DIAGONAL_THRESHOLD_INCHES ? PHONE : TABLET;
}

DeviceUtil::PlatformInfo DeviceUtil::getPlatformInfo()
{
    const DeviceRecord device = getMobileDeviceInfo();
    PlatformInfo info{.platform = getPlatform(), .runtime = RUNTIME};
    if (info.platform == ANDROID_SYSTEM) {
        info.os = ANDROID_SYSTEM;
        info.manufacturer = device.manufacturer;
        info.model = device.model;
        return info;
    }
    // In "iPhone OS 14.4 iPhone12,1" the version follows the word OS, and the model is the last word.
    std::istringstream words(device.systemDescription);
    std::string before;
    for (std::string word; words >> word; before = word) {
        // `before` still holds the previous word here, so "14.4" after "OS" gives "iOS 14.4". Only
        // the first such word counts.
        if (before == "OS" && info.os.empty())
            info.os = "iOS " + word;
        info.model = word;
    }
    info.manufacturer = info.brand = "Apple";
    return info;
}

std::string DeviceUtil::getIPhoneModel()
{
    // The notch checks come first, since a size that isn't in the table gives "iPad".
    if (isModelWithNotch() || isNotches())
        return IPHONE_X;
    static const std::map<int, const char*> LABELS{{960, "iPhone 4S"},    {1136, "iPhone SE"}, {1334, "iPhone 8"},
                                                   {2208, "iPhone Plus"}, {2436, IPHONE_X},    {1624, IPHONE_X},
                                                   {1792, IPHONE_X},      {2688, IPHONE_X},    {1024, "iPad"},
                                                   {2048, "iPad Air"},    {2732, "iPad Pro"}};
    const auto label = LABELS.find(longerScreenSide());
    return label == LABELS.end() ? "iPad" : label->second;
}

bool DeviceUtil::isNotches()
{
    constexpr double NOTCHED_ASPECT_RATIO = 896.0 / 414;
    const DeviceRecord device = getMobileDeviceInfo();
    // For 2436 by 1125 the ratio is 2.165 against 2.164, well within half a percent; 1920 by 1080
    // gives 1.78 and fails. If both sides are 0, the quotient is NaN and the comparison false.
    const double ratio = double(longerScreenSide()) / std::min(device.width, device.height);
    return std::abs(ratio - NOTCHED_ASPECT_RATIO) / NOTCHED_ASPECT_RATIO < 0.005;
}

bool DeviceUtil::isModelWithNotch()
{
    // A part of the name is enough, so "iphone13" also covers "iPhone13,2".
    return containsAny(toLower(getMobileDeviceInfo().model),
                       {"iphone10,3", "iphone11,2", "iphone11,6", "iphone11,8", "iphone12,1", "iphone12,3",
                        "iphone12,5", "iphone13", "iphone14", "iphone x", "iphone 11,2", "iphone 11,6", "iphone 11,8",
                        "iphone 12,1", "iphone 12,3", "iphone 12,5", "iphone 13", "iphone 14"});
}

double DeviceUtil::notchOffset(double offset)
{
    return getIPhoneModel() == IPHONE_X && !AlignUtil::isLandscape() ? offset : 0;
}
