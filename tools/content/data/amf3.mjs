/// Encodes plain data in the format AMF 3: null, booleans, numbers, strings, arrays and objects. Each string is written
/// once and then referred to by its index, and so are arrays and objects that appear several times.
export function writeAmf3(data) {
    let bytes = Buffer.alloc(1 << 16), size = 0;
    const reserve = count => {
        if (size + count > bytes.length) bytes = Buffer.concat([bytes], 2 * (size + count));
    };
    const writeByte = value => {
        reserve(1);
        bytes[size++] = value;
    };
    /// The variable-length integer of AMF 3: up to 29 bits, seven in each byte, but eight in the fourth byte.
    const writeInteger = value => {
        if (value >= 1 << 21) [writeByte((value >> 22) | 128), writeByte((value >> 15) | 128), writeByte((value >> 8) | 128), writeByte(value & 255)];
        else {
            if (value >= 1 << 14) writeByte((value >> 14) | 128);
            if (value >= 1 << 7) writeByte((value >> 7) | 128);
            writeByte(value & 127);
        }
    };

    const stringIndices = new Map(), objectIndices = new Map();
    const writeString = value => {
        if (stringIndices.has(value)) return writeInteger(stringIndices.get(value) << 1);
        if (value) stringIndices.set(value, stringIndices.size);
        const length = Buffer.byteLength(value);
        writeInteger((length << 1) | 1);
        reserve(length);
        size += bytes.write(value, size);
    };
    const writeNumber = value => {
        if (Number.isInteger(value) && !Object.is(value, -0) && Math.abs(value) < 1 << 28) return writeByte(4), writeInteger(value & 0x1fffffff);
        writeByte(5);
        reserve(8);
        size = bytes.writeDoubleBE(value, size);
    };
    let hasDescription = false;
    const writeObject = value => {
        // 11 begins the description of an object without a class, 1 refers to that description again
        writeInteger(hasDescription ? 1 : 11);
        if (!hasDescription) writeString('');
        hasDescription = true;
        for (const [name, member] of Object.entries(value)) {
            if (!name) throw Error('a record cannot have a member without a name');
            writeString(name);
            writeValue(member);
        }
        writeString('');
    };
    const writeArray = value => {
        writeInteger((value.length << 1) | 1);
        writeString('');
        value.forEach(writeValue);
    };
    const writeValue = value => {
        if (value === null) return writeByte(1);
        if (typeof value === 'boolean') return writeByte(value ? 3 : 2);
        if (typeof value === 'number') return writeNumber(value);
        if (typeof value === 'string') return writeByte(6), writeString(value);
        writeByte(Array.isArray(value) ? 9 : 10);
        if (objectIndices.has(value)) return writeInteger(objectIndices.get(value) << 1);
        objectIndices.set(value, objectIndices.size);
        (Array.isArray(value) ? writeArray : writeObject)(value);
    };
    writeValue(data);
    return bytes.subarray(0, size);
}
