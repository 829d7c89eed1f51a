/*
 * Collects reports as "kind name" strings in one sorted set for the whole program.
 */
#include "base/Missing.h"

#include "base/Static.h"

static Static<std::set<std::string>> missing;

void Missing::report(const std::string& kind, const std::string& name)
{
    missing.change().insert(kind + " " + name);
}

const std::set<std::string>& Missing::all()
{
    return missing;
}
