/*
 * Checks what DeviceUtil concludes from the record of a device: system, model, phone or tablet,
 * and notch. No test hands its Device over; creating one is enough for DeviceUtil to read it, and
 * the latest one counts.
 */
#include "utils/DeviceUtil.h"

#include "utils/AlignUtil.h"

#include <gtest/gtest.h>

namespace {

struct Device final : DeviceInfo {
    DeviceRecord record;
    explicit Device(DeviceRecord record) : record(std::move(record)) {}
    DeviceRecord read() const override { return record; }
};

TEST(DeviceUtil, reads_system_and_model_from_the_description_of_the_device)
{
    const Device phone({.systemDescription = "iPhone OS 14.4 iPhone12,1"});
    const DeviceUtil::PlatformInfo info = DeviceUtil::getPlatformInfo();
    EXPECT_EQ(info.platform, "iOS");
    EXPECT_EQ(info.os, "iOS 14.4");
    EXPECT_EQ(info.model, "iPhone12,1");
    EXPECT_EQ(info.manufacturer + info.brand, "AppleApple");

    // Created while the phone still exists, so it has to take its place. The 4.14 belongs to Linux
    // and must not appear as the version of Android.
    const Device other({.systemDescription = "Linux 4.14", .manufacturer = "Google", .model = "Pixel 7"});
    EXPECT_EQ(DeviceUtil::getPlatformInfo().platform, "Android");
    EXPECT_EQ(DeviceUtil::getPlatformInfo().os, "Android");
    EXPECT_EQ(DeviceUtil::getPlatformInfo().model, "Pixel 7");
}

TEST(DeviceUtil, works_without_information_about_the_device)
{
    EXPECT_EQ(DeviceUtil::getPlatform(), "iOS");
    EXPECT_EQ(DeviceUtil::getMobileDeviceInfo().model, "");
    EXPECT_FALSE(DeviceUtil::isNotches());
}

TEST(DeviceUtil, distinguishes_phones_from_tablets_by_size)
{
    // At 100 dots per inch the diagonals are 590 and 600 pixels, so the limit lies above 5.9 and
    // at most at 6 inches.
    const Device device({.dotsPerInch = 100});
    EXPECT_STREQ(DeviceUtil::getMobileDeviceType(354, 472).c_str(), DeviceUtil::PHONE); // 5.9 inches
    EXPECT_STREQ(DeviceUtil::getMobileDeviceType(360, 480).c_str(), DeviceUtil::TABLET);
}

TEST(DeviceUtil, recognises_displays_with_a_notch)
{
    const ProgramRun run;
    const struct {
        const char* model;
        int width, height;
        const char* label;
    } cases[] = {
        {"", 1080, 2340, "iPhone X"}, {"", 2340, 1080, "iPhone X"},           {"", 1125, 2436, "iPhone X"},
        {"", 1080, 1920, "iPad"},     {"iPhone13,2", 1080, 1920, "iPhone X"}, {"iPhone10,1", 750, 1334, "iPhone 8"},
        {"", 2048, 1536, "iPad Air"}};
    for (const auto& [model, width, height, label] : cases) {
        const Device device({.model = model, .width = width, .height = height});
        EXPECT_EQ(DeviceUtil::getIPhoneModel(), label) << model << width << "x" << height;
        AlignUtil::STAGE_WIDTH = 400;
        for (const double high : {300, 800}) { // landscape, where the notch is at a side, and portrait
            AlignUtil::STAGE_HEIGHT = high;
            // The offset is the argument itself, and only if the device has a notch and the stage
            // is higher than its width of 400. The std::string makes this a comparison of text,
            // not of pointers.
            EXPECT_EQ(DeviceUtil::notchOffset(20), label == std::string("iPhone X") && high > 400 ? 20 : 0) << label;
        }
    }
}

} // namespace
