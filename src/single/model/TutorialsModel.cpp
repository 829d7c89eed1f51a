#include "model/TutorialsModel.h"

#include <algorithm>

void TutorialsModel::loadCompletedTutorials(const Value& finished)
{
    for (TutorialVO& tutorial : _tutorials)
        tutorial.viewed = tutorial.persistency && !finished[tutorial.id].isNone();
}

const TutorialVO* TutorialsModel::getTutorial(const std::string& id)
{
    if (!exists())
        return nullptr;
    const auto& all = current()._tutorials;
    const auto found = std::ranges::find(all, id, &TutorialVO::id);
    return found == all.end() ? nullptr : &*found;
}

bool TutorialsModel::hasCompletedTutorial(const std::string& id)
{
    const TutorialVO* tutorial = getTutorial(id);
    return tutorial && tutorial->viewed;
}
