#pragma once

/* The MP3 decoder of the installed sound library, behind four functions: its own header is too long to include. */
#ifdef __cplusplus
extern "C" {
#endif

typedef struct Mp3Decoder Mp3Decoder;

enum { MP3_MOST_SAMPLES = 2 * 1152 };

Mp3Decoder* mp3_create(void);
void mp3_destroy(Mp3Decoder* decoder);
void mp3_reset(Mp3Decoder* decoder);

/* Decodes one whole frame. Returns the samples for each channel, 0 when the frame is damaged. Without `samples` it is
   only taken note of, as the following ones need. 64 readable bytes must follow the frame. */
int mp3_decode(Mp3Decoder* decoder, const unsigned char* frame, int size, float* samples, int* channels);

#ifdef __cplusplus
}
#endif
