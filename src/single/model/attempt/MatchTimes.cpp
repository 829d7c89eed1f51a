/*
 * Writes the counters and the estimate derived from them as labelled lines of text.
 */
#include "model/attempt/MatchTimes.h"

#include <sstream>

std::string MatchTimes::traceInfo(int tilesLeft, double longestPause) const
{
    // With 60 counted seconds for 20 tiles and 10 tiles left, this is 90, so "left time" is 30.
    const double fullTime = timeToFinish(tilesLeft);
    std::ostringstream text;
    text << "over max: " << _longPauseCount << "\ntimeout: " << longestPause << "\nmatches: " << _matchCount
         << "\ntotalTime: " << _countedSeconds
         << "\nsec per tile: " << (_removedTileCount == 0 ? 0 : _countedSeconds / _removedTileCount)
         << "\ntiles left: " << tilesLeft << "\nleft time: " << fullTime - _countedSeconds
         << "\nfull time: " << fullTime << "\n";
    return text.str();
}
