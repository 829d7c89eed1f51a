/*
 * Checks how panels build their frame from layout data and how an alert arranges its buttons. The
 * fixture first registers images under the names that the panels look up and then installs a
 * layout for "ShorePanel", so both are ready before a test creates a panel. Small subclasses open
 * inherited members to the tests, which compare the resulting children and positions with the
 * numbers of the layout.
 */
#include "base/Missing.h"
#include "core/StageTest.h"
#include "ui/OAlert.h"
#include "utils/LayoutManager.h"

namespace {

Value createRecord(std::initializer_list<std::pair<const char*, double>> numbers)
{
    const Value all = Value::record({});
    for (const auto& [name, number] : numbers)
        all.set(name, number);
    return all;
}

// Adds no behaviour; the using-declarations only make inherited members public for the test.
struct FramedPanel : Panel {
    using Panel::closeButton, Panel::CommonElements, Panel::createCommonChildren, Panel::decorations, Panel::header,
        Panel::support, Panel::txtTitle;
};

struct PanelTest : StageTest {
    PanelTest()
    {
        for (const char* name : {"panels/panelBack", "panels/blueBack", "panels/shell", "panels/closeButton"})
            assets.rasterize(name, make<Quad>(40, 30).get());
        const Value shore = Value::record({});
        shore.set("support", createRecord({{"x", 5}, {"y", 6}}));
        shore.set("shell", createRecord({{"x", 7}, {"y", 8}}));
        shore.set("closeButton", createRecord({{"x", 9}, {"y", 10}}));
        shore.set("offsets", createRecord({{"x", 30}, {"y", 40}}));
        // This layout data is static and not part of the fixture, so each test installs a fresh
        // copy before it builds a panel.
        LayoutManager::LAYOUT_DATA = Value::record({{"ShorePanel", shore}});
    }
};

TEST_F(PanelTest, creates_the_parts_of_the_frame_that_are_in_the_layout)
{
    const auto panel = make<FramedPanel>();
    FramedPanel::CommonElements elements;
    elements.supportTexture = "panels/blueBack";
    elements.decorations = {{"shell"}};
    panel->createCommonChildren("ShorePanel", "Shore", elements);
    EXPECT_EQ(panel->support->position(), (Point{5, 6}));
    EXPECT_EQ(panel->decorations.at("shell")->position(), (Point{7, 8}));
    // The close button must be the last child, because later children are drawn above earlier
    // ones.
    EXPECT_EQ(panel->childAt(panel->childCount() - 1), panel->closeButton.get());
    // The layout has no entries for a header or a title, so neither is created, even though a
    // title text was passed.
    EXPECT_FALSE(panel->header);
    EXPECT_FALSE(panel->txtTitle);
    EXPECT_EQ(*panel->offsets, (Point{5, 20})) << "the panel's own offsets replace those of the layout";
    // The message is evaluated only if the check fails, that is when the set has at least one
    // element, so `begin()` can be dereferenced.
    EXPECT_TRUE(Missing::all().empty()) << *Missing::all().begin();

    const auto panelWithoutOffsets = make<FramedPanel>();
    // Without offsets of its own the panel takes those of the layout.
    panelWithoutOffsets->offsets = {};
    panelWithoutOffsets->createCommonChildren("ShorePanel");
    EXPECT_EQ(*panelWithoutOffsets->offsets, (Point{30, 40}));
}

TEST_F(PanelTest, an_alert_arranges_its_buttons_on_a_background_of_its_own)
{
    struct Alert : OAlert {
        using OAlert::buttonsContainer, OAlert::contentRect, OAlert::txtTitle;
        void createChildren() override
        {
            // The background is in place before the base class builds the rest. The base class
            // must keep it and not add a second one from `supportTexture`, which the count of two
            // children confirms.
            support = addChild(make<Quad>(300, 200));
            EXPECT_EQ(contentRect(), Rect());
            supportTexture = Texture::ofColor(10, 10, 0);
            title = "No style, no title";
            buttonsGap = 10;
            buttonsOffset = {0, -20};
            for (int i = 0; i < 3; ++i)
                buttons.push_back(Button::createButton(Texture::ofColor(60, 30, 0)));
            // Has to come last, because it builds the alert from the fields set above.
            OAlert::createChildren();
        }
    };
    const auto alert = popUps.createPanel(make<Alert>(), {});
    EXPECT_EQ(alert->childCount(), 2u) << "the background and the buttons";
    EXPECT_FALSE(alert->txtTitle);
    // Three buttons of 60 with two gaps of 10 are 200 wide, so they start at (300 - 200) / 2 = 50.
    // They stand on the lower edge, raised by the offset: 200 - 30 - 20 = 150.
    EXPECT_EQ(alert->buttonsContainer->bounds(), (Rect{50, 150, 200, 30}));
    EXPECT_EQ(alert->contentRect(), (Rect{50, 150, 200, 30}));
}

} // namespace
