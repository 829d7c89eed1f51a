/*
 * Picks a dialogue that suits the last event and holds it until it is taken. An event names a type
 * or describes a result from which the type follows, and `chargeDialogue` searches the entries of
 * that type by number and chance. `_nextDialogue` points into `_dialoguesByType`, so it has to be
 * cleared before the lists are replaced.
 */
#include "model/DialoguesModel.h"

#include "events/DialogueEvent.h"
#include "model/EndGameLoopModel.h"
#include "model/GameModel.h"
#include "model/LevelsModel.h"
#include "model/UserModel.h"
#include "services/DataReaders.h"
#include "text/Utf8.h"
#include "time/Random.h"
#include "utils/MathUtil.h"

static const DataReaders::TablesReader tablesReader{
    [](const Value& data) { DialoguesModel::current().loadDialogues(data["DIALOGUES"]); }};

DialoguesModel::DialoguesModel(EventSender& dispatcher)
{
    listen(dispatcher, DialogueEvent::CHARGE, &DialoguesModel::onChargeDialogue);
}

void DialoguesModel::loadDialogues(const Value& data)
{
    _nextDialogue = nullptr;
    _dialoguesByType.clear();
    // Each list becomes a type under its own name, so the idle range, which is a list too, must be
    // excluded by name.
    for (const auto [name, entries] : data.members())
        if (entries.isList() && name != "DIALOGUE_IDLE_RANGE")
            _dialoguesByType[std::string(name)] = fromValue<std::vector<DialogueVO>>(entries);
    if (data.has("DIALOGUE_IDLE_RANGE"))
        _idleSecondsRange = fromValue<std::vector<double>>(data["DIALOGUE_IDLE_RANGE"]);
    if (data.has("DIALOGUE_DISPLAY_BASE_TIME"))
        _baseDisplaySeconds = data["DIALOGUE_DISPLAY_BASE_TIME"].number();
    if (data.has("DIALOGUE_DISPLAY_TIME_PER_CHARACTER"))
        _secondsPerCharacter = data["DIALOGUE_DISPLAY_TIME_PER_CHARACTER"].number();
}

void DialoguesModel::onChargeDialogue(const DialogueEvent& event)
{
    const int gate = GameModel::current().lastResult.gateUnlockedNo;
    // The first match wins: a named dialogue goes before an opened gate, and a gate before the
    // result of the level. A gate of -1 means that none was opened.
    if (!event.dialogue.empty())
        chargeDialogue(event.dialogue);
    else if (gate != -1)
        chargeDialogue("DIALOGUE_OPENING_GATE", gate);
    else if (event.isEgl || event.isLiveOps)
        chargeDialogue(event.isCompleted ? "DIALOGUE_PASSING_EGL_SET" : "DIALOGUE_FAILING_EGL_LEVEL",
                       event.isEgl ? EndGameLoopModel::current().currentSet() : 1);
    else if (event.isPoi)
        chargeDialogue(event.isCompleted ? "DIALOGUE_PASSING_POI_LEVEL" : "DIALOGUE_FAILING_POI_LEVEL");
    else if (event.isCompleted)
        chooseVictoryDialogue(event.levelNo);
    else
        chargeDialogue("DIALOGUE_FAILING_LEVEL");
}

void DialoguesModel::chooseVictoryDialogue(int levelNo)
{
    const GameModel& game = GameModel::current();
    if (game.lastResult.wasZonePassed || game.lastResult.allItemsCollected)
        return chargeDialogue("DIALOGUE_PASSING_PAST_ZONE_LEVEL");
    if (!game.lastResult.wasLevelPassed)
        chargeDialogue("DIALOGUE_PASSING_MAX_LEVEL");
    const int zone = LevelsModel::current().getZone(levelNo);
    // A dialogue that is already waiting is kept; the one about the found item only fills the gap.
    if (!_nextDialogue && !UserModel::current().areZoneLevelsPassed(zone, LevelVO::POI_LEVEL))
        chargeDialogue(game.lastResult.gotNeededItem ? "DIALOGUE_FOUND_NEEDED_ITEM_LEVEL"
                                                     : "DIALOGUE_FOUND_UNNEEDED_ITEM_LEVEL");
}

void DialoguesModel::chargeDialogue(const std::string& type, int number)
{
    // -1 stands for the current level.
    if (number == -1)
        number = currentLevel;
    if (LevelsModel::isPoi(number) && type.find("POI") != type.npos)
        number = LevelsModel::current().getPoiLevel(number);
    // Cleared before the search, so a call without a match also drops the previous choice.
    _nextDialogue = nullptr;
    const auto list = _dialoguesByType.find(type);
    if (list == _dialoguesByType.end())
        return;
    // Both ends of the range count, and each suitable entry gets its own draw. With evenly spread
    // numbers and two entries of chance 0.5, the first is chosen in half of the cases, the second
    // in a quarter, and none in the rest.
    for (DialogueVO& entry : list->second)
        if (entry.range.size() == 2 && entry.range[0] <= number && number <= entry.range[1] &&
            Random::current().next() <= entry.dialogueChance) {
            _nextDialogue = &entry;
            return;
        }
}

int DialoguesModel::takeNextDialogue()
{
    // A dialogue can be taken once; after that the result is 0 until another one is charged.
    DialogueVO* entry = std::exchange(_nextDialogue, nullptr);
    return entry ? entry->dialogueNo() : 0;
}

double DialoguesModel::calcDialogueTime(const std::string& text) const
{
    // Counts characters instead of bytes, so accented letters do not prolong the display. With a
    // base of 2 and 0.05 per character, 20 characters stay for 3 seconds.
    std::u32string characters;
    decodeUtf8(text, characters);
    return _baseDisplaySeconds + _secondsPerCharacter * static_cast<double>(characters.size());
}

double DialoguesModel::dialogueTimeout() const
{
    return MathUtil::randomNumberFromRange(_idleSecondsRange);
}
