#pragma once

#include "base/Current.h"
#include "base/Owner.h"
#include "records/DialogueVO.h"

#include <map>
#include <string>
#include <vector>

struct DialogueEvent;

/// Chooses what the guide on the map says. At most one dialogue is "charged": it was chosen, and is shown as soon as
/// the guide can speak.
class DialoguesModel : public Owner, public Current<DialoguesModel> {
public:
    static constexpr const char* DIALOGUE_IDLE_LEVEL = "DIALOGUE_IDLE_LEVEL";

    explicit DialoguesModel(EventSender& dispatcher);

    void loadDialogues(const Value& data);

    /// Chooses a dialogue of this type for a level, gate or endless set; -1 stands for `currentLevel`.
    void chargeDialogue(const std::string& type, int number = -1);
    /// Takes the charged dialogue and returns its number; 0 if there is none.
    int takeNextDialogue();
    void discardDialogue() { _nextDialogue = nullptr; }

    int currentLevel = 0; // the level at which the guide stands

    // ---- durations in seconds
    double calcDialogueTime(const std::string& text) const;
    double dialogueTimeout() const; // until an idle guide speaks

private:
    std::map<std::string, std::vector<DialogueVO>, std::less<>> _dialoguesByType;
    DialogueVO* _nextDialogue = nullptr;
    std::vector<double> _idleSecondsRange{10, 60};
    double _baseDisplaySeconds = 7, _secondsPerCharacter = 0.25;

    void onChargeDialogue(const DialogueEvent& event);
    void chooseVictoryDialogue(int levelNo);
};
