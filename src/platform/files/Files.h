#pragma once

#include "base/Current.h"
#include "files/Folder.h"

/// The game's folders: one with its installed files, and one that it can write to.
class Files : public Current<Files> {
public:
    Files(std::filesystem::path packaged, std::filesystem::path writable, bool decodesOnDemand = false)
        : packagedFolder(packaged), writableFolder(writable), decodesPicturesOnDemand(decodesOnDemand)
    {
    }

    /// Files that are installed with the program. They are never changed.
    const Folder packagedFolder;
    /// The game's private folder on the device.
    const Folder writableFolder;
    /// Textures decode their pictures when they are first drawn. Used by tests, which draw few of them.
    const bool decodesPicturesOnDemand;
};
