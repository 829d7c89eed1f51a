#pragma once

#include "base/Current.h"
#include "files/Folder.h"

/// The two places where the game finds files. Whoever starts the program says where they are.
class Files : public Current<Files> {
public:
    Files(std::filesystem::path packaged, std::filesystem::path own, bool isDecodedLate = false)
        : packaged(packaged), own(own), isDecodedLate(isDecodedLate)
    {
    }

    /// What came with the program; only read.
    const Folder packaged;
    /// What the game keeps on the device, for itself alone.
    const Folder own;
    /// Pictures are decoded when they are first seen.
    const bool isDecodedLate;
};
