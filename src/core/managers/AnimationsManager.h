#pragma once

#include "base/Current.h"
#include "codec/Value.h"

#include <set>
#include <string>

/// Knows by name the skeletons that came with the game data. No view shows one yet.
class AnimationsManager : public Current<AnimationsManager> {
public:
    /// A list of skeletons, or a record of them.
    void registerSkeletonAnimations(const Value& animations);
    void addSkeletonData(const Value& data) { _skeletons.insert(data["name"].text()); }
    void removeSkeletonData(const Value& data) { _skeletons.erase(data["name"].text()); }
    bool hadSkeletonData(const Value& data) const { return data["name"] && _skeletons.contains(data["name"].text()); }

private:
    std::set<std::string> _skeletons;
};
