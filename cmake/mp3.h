#pragma once

/* The MP3 decoder of miniaudio. This header replaces miniaudio's own, which is very long. */
#ifdef __cplusplus
extern "C" {
#endif

typedef struct Mp3Decoder Mp3Decoder;

enum { MP3_MOST_SAMPLES = 2 * 1152 };

Mp3Decoder* mp3_create(void);
void mp3_destroy(Mp3Decoder* decoder);
void mp3_reset(Mp3Decoder* decoder);

/* Decodes one whole frame. Returns the number of samples for each channel, or 0 if the frame is damaged. If `samples`
   is null, only the decoder's state is updated, which the following frames need. 64 readable bytes must follow the
   frame. */
int mp3_decode(Mp3Decoder* decoder, const unsigned char* frame, int size, float* samples, int* channels);

#ifdef __cplusplus
}
#endif
