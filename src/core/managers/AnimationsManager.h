#pragma once

#include "base/Current.h"
#include "codec/Value.h"

#include <set>
#include <string>

/// Keeps the names of the skeleton animations in the game data. No view shows such an animation yet.
class AnimationsManager : public Current<AnimationsManager> {
public:
    /// `animations` is a list of skeletons or a record with a skeleton in each member.
    void registerSkeletonAnimations(const Value& animations);
    void addSkeletonData(const Value& data) { _skeletons.insert(data["name"].text()); }
    void removeSkeletonData(const Value& data) { _skeletons.erase(data["name"].text()); }
    bool hadSkeletonData(const Value& data) const { return data["name"] && _skeletons.contains(data["name"].text()); }

private:
    std::set<std::string> _skeletons;
};
