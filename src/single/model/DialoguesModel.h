#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "model/vos/DialogueVO.h"

#include <map>
#include <string>
#include <vector>

struct DialogueEvent;

/// What the character of the map has to say. At most one line is charged; it waits until he has time to say it.
class DialoguesModel : public Owner, public Current<DialoguesModel> {
public:
    static constexpr const char* DIALOGUE_IDLE_LEVEL = "DIALOGUE_IDLE_LEVEL";

    explicit DialoguesModel(EventSender& dispatcher);

    void loadDialogues(const Value& data);

    /// Chooses a line of this kind for the number; that of the level on which he stands if not told.
    void chargeDialogue(const std::string& type, int number = -1);
    /// The number of the line, which is not charged any more; 0 when there is none.
    int takeChargedDialogue();
    void discardDialogue() { _charged = nullptr; }

    int currentLevel = 0; // on which he stands

    // Seconds.
    double calcDialogueTime(const std::string& text) const;
    double dialogueTimeout() const; // until he says something by himself

private:
    std::map<std::string, std::vector<DialogueVO>, std::less<>> _lists;
    DialogueVO* _charged = nullptr;
    std::vector<double> _idleRange{10, 60};
    double _baseTime = 7, _timePerCharacter = 0.25;

    void onCharge(const DialogueEvent& event);
    void chargeForVictory(int levelNo);
};
