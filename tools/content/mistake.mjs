import path from 'path';

/// Something wrong in a file of the content folder, told to the person who wrote it.
/// Say what is wrong and what to do: new Mistake(file, 12, 'no icon is called "bomp"; see the list in …').
/// Line 0 means the whole file. Throw one, or several as `new AggregateError(mistakes)`.
export class Mistake extends Error {
    constructor(file, line, text) {
        super(text);
        this.file = file;
        this.line = line;
    }
}

/// The line, counted from 1, on which the character at `index` stands.
export const lineAt = (text, index) => text.slice(0, index).split('\n').length;

/// One line for each mistake in a thrown error; files are named as seen from beside the content folder.
/// Any other error is a fault of the compiler and keeps its stack.
export function linesOf(error, content, stepName) {
    if (error instanceof AggregateError) return error.errors.flatMap(one => linesOf(one, content, stepName));
    if (!(error instanceof Mistake)) return [`${stepName}: ${error?.stack ?? error}`];
    const file = path.relative(path.dirname(path.resolve(content)), path.resolve(error.file));
    return [`${file}${error.line ? `:${error.line}` : ''}: ${error.message.replace(/\s*\n\s*/g, ' ')}`];
}
