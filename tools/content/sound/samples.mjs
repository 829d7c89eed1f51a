// Processes sound as samples: numbers from -1 to 1, for the left and the right side in turn.

import { execFileSync } from 'child_process';

export const SAMPLE_RATE = 44100;

export const peakOf = samples => samples.reduce((most, value) => Math.max(most, Math.abs(value)), 0);

/// Reads samples from the output of a program. Copies them only if they are not aligned in memory.
export const floatsOf = ({ buffer, byteOffset, length }) =>
    byteOffset % 4 ? new Float32Array(buffer.slice(byteOffset, byteOffset + length)) : new Float32Array(buffer, byteOffset, length / 4);

/// A biquad filter with the coefficients b0, b1, b2 for the input and a1, a2 for the previous output. Changes the
/// samples in place.
export function filter(samples, [b0, b1, b2, a1, a2]) {
    for (const side of [0, 1]) {
        let [in1, in2, out1, out2] = [0, 0, 0, 0];
        for (let i = side; i < samples.length; i += 2) {
            const out = b0 * samples[i] + b1 * in1 + b2 * in2 - a1 * out1 - a2 * out2;
            [in2, in1, out2, out1] = [in1, samples[i], out1, out];
            samples[i] = out;
        }
    }
    return samples;
}

/// Coefficients of a low-pass (`sign` 1) or high-pass (-1) filter, which removes 12 dB for each octave beyond `hertz`.
function passFilter(hertz, sign) {
    const turn = (2 * Math.PI * hertz) / SAMPLE_RATE;
    const [cosine, width] = [Math.cos(turn), Math.sin(turn) * Math.SQRT1_2];
    const edge = (1 - sign * cosine) / 2;
    return [edge, sign * 2 * edge, edge, -2 * cosine, 1 - width].map(factor => factor / (1 + width));
}
export const lowpass = hertz => passFilter(hertz, 1);
export const highpass = hertz => passFilter(hertz, -1);

/// The loudness in LUFS (ITU-R BS.1770): that of the loudest 0.4 seconds or, with `mean`, the average without pauses.
export function loudness(samples, mean) {
    const weighted = filter(samples.slice(), [1.530841, -2.65098, 1.169079, -1.663655, 0.712595]);
    filter(weighted, [1, -2, 1, -1.98916967, 0.98919904]);
    const blocks = [];
    for (let at = 0; at === 0 || at < weighted.length - 0.8 * SAMPLE_RATE; at += 0.2 * SAMPLE_RATE)
        blocks.push(weighted.subarray(at, at + 0.8 * SAMPLE_RATE).reduce((sum, value) => sum + value * value, 0) / (0.4 * SAMPLE_RATE));
    const top = Math.max(...blocks);
    const counted = mean ? blocks.filter(block => block > top / 100) : [top];
    return 10 * Math.log10(counted.reduce((sum, value) => sum + value, 0) / counted.length) - 0.691;
}

/// Returns only the reverberation of the samples. `room` has its length, damping and room size, 0 to 100 each.
export function reverb(samples, room) {
    const raw = ['-tf32', `-r${SAMPLE_RATE}`, '-c2', '-'];
    const options = { input: Buffer.from(samples.buffer), maxBuffer: 2 * samples.byteLength };
    return floatsOf(execFileSync('sox', ['-V1', ...raw, ...raw, 'reverb', '-w', ...room], options));
}

/// Encodes samples as a WAV file with 16 bits for each sample.
export function encodeWav(samples, isStereo) {
    const [sides, step] = isStereo ? [2, 1] : [1, 2];
    const head = Buffer.from('RIFF____WAVEfmt ____________________data____', 'latin1');
    const size = (samples.length / step) * 2;
    head.writeUInt32LE(size + 36, 4);
    head.writeUInt32LE(16, 16);
    head.writeUInt16LE(1, 20);
    head.writeUInt16LE(sides, 22);
    head.writeUInt32LE(SAMPLE_RATE, 24);
    head.writeUInt32LE(SAMPLE_RATE * sides * 2, 28);
    head.writeUInt16LE(sides * 2, 32);
    head.writeUInt16LE(16, 34);
    head.writeUInt32LE(size, 40);
    const body = Buffer.alloc(size);
    for (let i = 0; i < size / 2; i++) body.writeInt16LE(Math.round(samples[i * step] * 32767), 2 * i);
    return Buffer.concat([head, body]);
}
