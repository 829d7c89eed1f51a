/// Writes plain data as AMF 3: none, flags, numbers, texts, lists and records. Texts are written once and then named by
/// their number, so are lists and records that stand in several places.
export function writeAmf3(data) {
    let bytes = Buffer.alloc(1 << 16), size = 0;
    const room = count => {
        if (size + count > bytes.length) bytes = Buffer.concat([bytes], 2 * (size + count));
    };
    const byte = value => {
        room(1);
        bytes[size++] = value;
    };
    /// 29 bits, seven to a byte; the fourth byte holds eight.
    const whole = value => {
        if (value >= 1 << 21) [byte((value >> 22) | 128), byte((value >> 15) | 128), byte((value >> 8) | 128), byte(value & 255)];
        else {
            if (value >= 1 << 14) byte((value >> 14) | 128);
            if (value >= 1 << 7) byte((value >> 7) | 128);
            byte(value & 127);
        }
    };

    const texts = new Map(), objects = new Map();
    const text = value => {
        if (texts.has(value)) return whole(texts.get(value) << 1);
        if (value) texts.set(value, texts.size);
        const length = Buffer.byteLength(value);
        whole((length << 1) | 1);
        room(length);
        size += bytes.write(value, size);
    };
    const number = value => {
        if (Number.isInteger(value) && !Object.is(value, -0) && Math.abs(value) < 1 << 28) return byte(4), whole(value & 0x1fffffff);
        byte(5);
        room(8);
        size = bytes.writeDoubleBE(value, size);
    };
    let hasRecord = false;
    const record = value => {
        whole(hasRecord ? 1 : 11); // 11 begins the description of a record without a class, 1 names that description again
        if (!hasRecord) text('');
        hasRecord = true;
        for (const [name, member] of Object.entries(value)) {
            if (!name) throw Error('a record cannot have a member without a name');
            text(name);
            any(member);
        }
        text('');
    };
    const list = value => {
        whole((value.length << 1) | 1);
        text('');
        value.forEach(any);
    };
    const any = value => {
        if (value === null) return byte(1);
        if (typeof value === 'boolean') return byte(value ? 3 : 2);
        if (typeof value === 'number') return number(value);
        if (typeof value === 'string') return byte(6), text(value);
        byte(Array.isArray(value) ? 9 : 10);
        if (objects.has(value)) return whole(objects.get(value) << 1);
        objects.set(value, objects.size);
        (Array.isArray(value) ? list : record)(value);
    };
    any(data);
    return bytes.subarray(0, size);
}
