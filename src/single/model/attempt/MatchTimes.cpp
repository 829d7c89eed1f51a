#include "model/attempt/MatchTimes.h"

#include <sstream>

std::string MatchTimes::traceInfo(int tilesLeft, double longestPause) const
{
    const double fullTime = timeToFinish(tilesLeft);
    std::ostringstream text;
    text << "over max: " << _longPauseCount << "\ntimeout: " << longestPause << "\nmatches: " << _matchCount
         << "\ntotalTime: " << _seconds << "\nsec per tile: " << (_tiles == 0 ? 0 : _seconds / _tiles)
         << "\ntiles left: " << tilesLeft << "\nleft time: " << fullTime - _seconds << "\nfull time: " << fullTime
         << "\n";
    return text.str();
}
