/** What all symbols are drawn with: a field of 64 by 64 units, one outline, and few colours that hold on any map. */

export const INK = '#1f2328';
export const WHITE = '#ffffff';
export const RED = '#dc2f22';
export const ORANGE = '#f5901e';
export const YELLOW = '#ffcb2e';
export const GREEN = '#2e9e4b';
export const BLUE = '#2469c8';
export const SKY = '#9dd0f5';
export const BROWN = '#94602f';
export const GREY = '#98a2ab';
export const PALE = '#dfe5ea';

const OUTLINE = 3.2;

/** An area with the outline. */
export const shape = (path, fill) =>
  `<path d="${path}" fill="${fill}" stroke="${INK}" stroke-width="${OUTLINE}" stroke-linejoin="round"/>`;
/** An area without one, for what is drawn on another area. */
export const patch = (path, fill) => `<path d="${path}" fill="${fill}"/>`;
export const line = (path, color = INK, width = OUTLINE) =>
  `<path d="${path}" fill="none" stroke="${color}" stroke-width="${width}" stroke-linecap="round" stroke-linejoin="round"/>`;
/** A line so thick that it has an outline itself. */
export const bar = (path, color, width) => line(path, INK, width + 2 * OUTLINE) + line(path, color, width);

export const disc = (x, y, r) => `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0Z`;
export const box = (x, y, width, height, r = 0) =>
  `M${x + r} ${y}h${width - 2 * r}a${r} ${r} 0 0 1 ${r} ${r}v${height - 2 * r}a${r} ${r} 0 0 1 ${-r} ${r}` +
  `h${2 * r - width}a${r} ${r} 0 0 1 ${-r} ${-r}v${2 * r - height}a${r} ${r} 0 0 1 ${r} ${-r}Z`;
/** A figure whose left half mirrors the right one: its corners from the top of the middle line down to its foot. */
export const mirrored = (...corners) =>
  `M${[...corners, ...corners.map(([x, y]) => [64 - x, y]).reverse()].map((corner) => corner.join(' ')).join('L')}Z`;
export const star = (x, y, points, outer, inner) =>
  `M${Array.from({ length: 2 * points }, (_, index) => {
    const angle = (index * Math.PI) / points;
    const r = index % 2 === 0 ? outer : inner;
    return `${(x + r * Math.sin(angle)).toFixed(1)} ${(y - r * Math.cos(angle)).toFixed(1)}`;
  }).join('L')}Z`;

export const turned = (degrees, figure, x = 32, y = 32) => `<g transform="rotate(${degrees} ${x} ${y})">${figure}</g>`;

/** Letters whose middle is at x, standing on y. */
export const letters = (text, x, y, size, fill = INK) =>
  `<text x="${x}" y="${y}" font-size="${size}" text-anchor="middle" fill="${fill}">${escaped(text)}</text>`;

/** For codes without a picture of their own. */
export const framed = (character) => shape(box(9, 9, 46, 46, 9), WHITE) + letters(character, 32, 45, 36);

function escaped(text) {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
}
