/* Compiles miniaudio with its MP3 decoder only. */
#define MA_NO_DEVICE_IO
#define MA_NO_ENGINE
#define MA_NO_NODE_GRAPH
#define MA_NO_RESOURCE_MANAGER
#define MA_NO_GENERATION
#define MA_NO_ENCODING
#define MA_NO_FLAC
#define MA_NO_WAV
#define MA_NO_THREADING
#define MA_DR_MP3_FLOAT_OUTPUT
#define MINIAUDIO_IMPLEMENTATION
#include <miniaudio.h>

#include "mp3.h"

struct Mp3Decoder {
    ma_dr_mp3dec state;
};

/* Zeroed memory is the decoder's initial state, which mp3_reset restores. Returns null if there is
   no memory. */
Mp3Decoder* mp3_create(void)
{
    return calloc(1, sizeof(Mp3Decoder));
}

void mp3_destroy(Mp3Decoder* decoder)
{
    free(decoder);
}

void mp3_reset(Mp3Decoder* decoder)
{
    memset(decoder, 0, sizeof *decoder);
}

int mp3_decode(Mp3Decoder* decoder, const unsigned char* frame, int size, float* samples, int* channels)
{
    /* Zeroed so that the channel count is 0 if no frame is found. */
    ma_dr_mp3dec_frame_info info = {0};
    const int count = ma_dr_mp3dec_decode_frame(&decoder->state, frame, size, samples, &info);
    *channels = info.channels;
    /* Counts samples per channel: 1152 in stereo means 2304 written values. */
    return count;
}
