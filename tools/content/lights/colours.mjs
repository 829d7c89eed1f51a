// Colours in SVG code, and how a light changes them.

const parseColour = hex => (hex.length === 4 ? [...hex.slice(1)].map(digit => digit + digit) : hex.slice(1).match(/../g))
    .map(digits => parseInt(digits, 16));
const hexOf = parts => `#${parts.map(part => Math.round(Math.min(255, Math.max(0, part))).toString(16).padStart(2, '0')).join('')}`;
/// Mixes a share of the second colour into the first.
export const mix = (a, b, share) => hexOf(parseColour(a).map((value, i) => value + (parseColour(b)[i] - value) * share));

/// How a light changes colours: they are multiplied by `tint`, and can then be mixed with others.
export class ColourMatrix {
    constructor(tint) {
        this.factors = parseColour(tint).map(value => value / 255);
        this.offsets = [0, 0, 0];
    }
    /// Returns a matrix that also mixes in this share of a colour.
    mixedWith(colour, share) {
        const mixed = new ColourMatrix('#000000'), added = parseColour(colour);
        mixed.factors = this.factors.map(factor => factor * (1 - share));
        mixed.offsets = this.offsets.map((offset, i) => offset * (1 - share) + added[i] * share);
        return mixed;
    }
    apply(hex) {
        return hexOf(parseColour(hex).map((value, i) => value * this.factors[i] + this.offsets[i]));
    }
    /// The same as a filter, for icons, whose colours can't be replaced.
    filter(id) {
        const rows = this.factors.map((factor, i) => [0, 1, 2].map(k => (k === i ? factor.toFixed(3) : 0)).concat(0, (this.offsets[i] / 255).toFixed(3)));
        return `<filter id="${id}" color-interpolation-filters="sRGB"><feColorMatrix values="${rows.flat().join(' ')} 0 0 0 1 0"/></filter>`;
    }
}

/// Replaces the colours of SVG code. Groups of the class "light" and soft glows keep theirs: these are radial gradients
/// with a transparent edge.
export function recolour(xml, matrix, filter) {
    let depth = 0; // of the tags that are open within something that keeps its colours
    const isGlow = index => /stop-opacity="0(\.0*)?"/.test(xml.slice(index, xml.indexOf('</radialGradient>', index)));
    return xml.replace(/<(\/?)(\w+)((?:[^>"]|"[^"]*")*?)(\/?)>/g, (tag, closing, name, attributes, empty, index) => {
        if (depth) {
            depth += closing ? -1 : empty ? 0 : 1;
            return tag;
        }
        if (!closing && (attributes.includes('class="light"') || (name === 'radialGradient' && isGlow(index)))) {
            depth = empty ? 0 : 1;
            return tag;
        }
        if (attributes.includes('href="icon:') && !attributes.includes('filter=')) return tag.replace('<use', `<use filter="url(#${filter})"`);
        return tag.replace(/((?:fill|stroke|stop-color|flood-color)=")(#[\da-fA-F]{3,6})"/g, (_, start, colour) => `${start}${matrix.apply(colour)}"`);
    });
}
