#define MINIAUDIO_IMPLEMENTATION
#include "mp3.h"
