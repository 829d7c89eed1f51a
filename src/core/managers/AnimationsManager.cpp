/*
 * Collects the skeletons' names from either form of the data, a list's items or a record's member
 * values.
 */
#include "managers/AnimationsManager.h"

void AnimationsManager::registerSkeletonAnimations(const Value& animations)
{
    for (const Value& skeleton : animations.items())
        addSkeletonData(skeleton);
    if (animations.isRecord())
        for (const auto& [key, skeleton] : animations.members())
            addSkeletonData(skeleton);
}
