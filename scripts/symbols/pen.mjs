/** What all symbols are drawn with: a field of 64 by 64 units, one outline, and few colours that hold on any map. */

export const INK = '#1f2328';
export const WHITE = '#ffffff';
export const RED = '#d9291c';
export const ORANGE = '#f08a17';
export const YELLOW = '#ffc928';
export const GREEN = '#2f9a48';
export const BLUE = '#2368c4';
export const SKY = '#8fc7f2';
export const BROWN = '#8f5a2b';
export const GREY = '#9aa4ad';
export const PALE = '#dde3e8';

const OUTLINE = 3.2;

/** An area with the outline. */
export const shape = (path, fill) =>
  `<path d="${path}" fill="${fill}" stroke="${INK}" stroke-width="${OUTLINE}" stroke-linejoin="round"/>`;
/** An area without one, for what is drawn on another area. */
export const patch = (path, fill) => `<path d="${path}" fill="${fill}"/>`;
export const line = (path, color = INK, width = OUTLINE) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;

export const disc = (x, y, r) => `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0Z`;
export const box = (x, y, width, height, r = 0) =>
  `M${x + r} ${y}h${width - 2 * r}a${r} ${r} 0 0 1 ${r} ${r}v${height - 2 * r}a${r} ${r} 0 0 1 ${-r} ${r}` +
  `h${2 * r - width}a${r} ${r} 0 0 1 ${-r} ${-r}v${2 * r - height}a${r} ${r} 0 0 1 ${r} ${-r}Z`;

/** Letters whose middle is at x, standing on y. */
export const letters = (text, x, y, size, fill = INK) =>
  `<text x="${x}" y="${y}" font-size="${size}" text-anchor="middle" fill="${fill}">${escaped(text)}</text>`;

/** For codes without a picture of their own. */
export const framed = (character) => shape(box(9, 9, 46, 46, 9), WHITE) + letters(character, 32, 45, 36);

function escaped(text) {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
}
