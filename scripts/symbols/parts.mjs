/*
 * Builds the SVG markup of figures as plain strings on the 64 by 64 field, from the outlined,
 * unfilled and text elements of the pen helpers. Each figure joins its elements with `+`, and SVG
 * paints them in that order, so a later operand covers an earlier one and reordering them changes
 * the picture. Figures that take a colour, a position or an inner picture are functions, while
 * those that need nothing are finished strings.
 */
import {
  BLUE,
  BROWN,
  bar,
  box,
  disc,
  GREEN,
  GREY,
  INK,
  letters,
  line,
  PALE,
  patch,
  RED,
  SKY,
  shape,
  WHITE,
  YELLOW,
} from './pen.mjs';

/** Figures that several symbols share. */

export const plate = (text, fill, size) =>
  shape(box(5, 14, 54, 36, 7), fill) + letters(text, 32, 32 + size * 0.36, size, WHITE);

/** A sign as they stand along roads. */
export const sign = (picture, fill = BLUE) => shape(box(7, 7, 50, 50, 9), fill) + picture;

/**
 * The baseline lies 12.5 below the centre, about 0.36 of the size 35, the ratio by which `plate`
 * centres its text too.
 */
export const numbered = (digit) => shape(disc(32, 32, 24), WHITE) + letters(digit, 32, 44.5, 35);

/**
 * The picture is painted last and uses field coordinates, not ones relative to the screen, which
 * spans 11 to 53 across and 14 to 41 down. Nothing clips it there.
 */
export const computer = (picture, screen = BLUE) =>
  shape('M25 44h14l3 11H22Z', GREY) +
  shape(box(6, 9, 52, 37, 5), PALE) +
  patch(box(11, 14, 42, 27, 2), screen) +
  picture;

export const house = (roof, walls = WHITE) =>
  shape('M13 28V56H51V28L32 12Z', walls) +
  shape('M32 8L59 31l-4.5 5.5L32 18 9.5 36.5 5 31Z', roof) +
  patch(box(27, 40, 10, 14.5), BROWN);

export const cloud = (fill = WHITE) =>
  shape('M17 40a10.5 10.5 0 0 1-1.5-20.9A15 15 0 0 1 43 15a12.6 12.6 0 0 1 4 25Z', fill);

export const sun = (x, y, r, ray) => {
  const rays = Array.from({ length: 8 }, (_, index) => {
    const angle = (index * Math.PI) / 4;
    const at = (distance) =>
      `${(x + distance * Math.cos(angle)).toFixed(1)} ${(y + distance * Math.sin(angle)).toFixed(1)}`;
    // Rays start 5 units outside the disc: with x and y 32, r 10 and ray 6, the first runs from
    // 47.0 32.0 to 53.0 32.0.
    return `M${at(r + 5)}L${at(r + 5 + ray)}`;
  });
  return bar(rays.join(''), YELLOW, 2) + shape(disc(x, y, r), YELLOW);
};

export const bolt = (x, y) => shape(`M${x + 3} ${y}l-11 15h7l-4 12 14-17h-8l5-10Z`, YELLOW);

export const rain = (...drops) => line(drops.map(([x, y]) => `M${x} ${y}l-3 8`).join(''), BLUE, 4.5);

/**
 * Three strokes through the centre, 60 degrees apart, make six arms of length r.
 */
export const flake = (x, y, r, width = 3) => {
  const spokes = [0, 60, 120].map((degrees) => {
    const dx = r * Math.sin((degrees * Math.PI) / 180);
    const dy = r * Math.cos((degrees * Math.PI) / 180);
    return `M${(x - dx).toFixed(1)} ${(y - dy).toFixed(1)}L${(x + dx).toFixed(1)} ${(y + dy).toFixed(1)}`;
  });
  return line(spokes.join(''), BLUE, width);
};

/**
 * `size` is the full span and `width` the thickness of an arm. The outline runs clockwise from the
 * top left of the upper arm: size 36 and width 13 give arms of 11.5.
 */
export const cross = (x, y, size, width, fill) => {
  const arm = (size - width) / 2;
  const [out, back] = [`h${arm}v${width}h${-arm}`, `h${-arm}v${-width}h${arm}`];
  return patch(`M${x - width / 2} ${y - size / 2}h${width}v${arm}${out}v${arm}h${-width}v${-arm}${back}Z`, fill);
};

const wheel = (x, y, r) => shape(disc(x, y, r), GREY);

export const car = (fill) =>
  shape('M5 46V36q0-4 4-5l8-2 7-10q2-3 6-3h8q4 0 6 3l7 10 5 1.5q4 1.5 4 5.5V46Z', fill) +
  patch('M22.5 29l4.5-7q1.2-1.8 3-1.8h1.5V29ZM35 20.2h2.5q2 0 3.2 1.8L45 29H35Z', SKY) +
  wheel(17, 47, 6) +
  wheel(47, 47, 6);

export const van = (fill) =>
  shape('M5 47V19q0-4 4-4H40q3 0 5 3l7 12 4 2q3 1.5 3 5V47Z', fill) +
  patch('M36 20h3.5q1.2 0 2 1.5L47 31H36Z', SKY) +
  wheel(17, 48, 6) +
  wheel(47, 48, 6);

export const semi = (fill) =>
  shape(box(4.5, 15, 34, 31, 2), PALE) +
  shape('M38.5 46V23H48q2.5 0 4 2l5.5 8.5q1.5 2 1.5 4V46Z', fill) +
  patch('M43.5 27.5h3.5l4.5 7h-8Z', SKY) +
  wheel(12, 48, 5) +
  wheel(26, 48, 5) +
  wheel(49, 48, 5);

/**
 * Each row starts at 6 and takes four steps of 13, ending at 58; `t` mirrors the control point, so
 * crests and troughs alternate.
 */
export const waves = (...rows) => line(rows.map((y) => `M6 ${y}q6.5-6 13 0t13 0 13 0 13 0`).join(''), BLUE, 4.5);

export const tower = line('M20 57L32 20 44 57M24.5 44H39.5M28 32.5H36') + patch(disc(32, 18, 4.5), INK);

export const eye = (iris) =>
  shape('M4 32Q32 4 60 32 32 60 4 32Z', WHITE) + shape(disc(32, 32, 10), iris) + patch(disc(32, 32, 4.5), INK);

/** Two arms turning to the left, as storms of the northern half of the earth do. */
export const hurricane = (fill, middle) =>
  shape(
    'M32 16C46 16 48 26 48 32 48 48 34 58 16 58 24 54 27 51 28 48 20 46 16 40 16 32 16 16 30 6 48 6 40 10 37 13 36 16Z',
    fill,
  ) + shape(disc(32, 32, 6), middle);

export const pennants = (...tops) =>
  line('M17 7V58', INK, 5) + tops.map((y) => shape(`M18 ${y}L55 ${y + 9.5}L18 ${y + 19}Z`, RED)).join('');

/**
 * The trunk starts at 0.6 of the height and the crown ends at 0.75, so the crown, painted later,
 * hides the joint.
 */
export const tree = (x, top, height) => {
  const width = height * 0.42;
  return (
    patch(box(x - 3, top + height * 0.6, 6, height * 0.4), BROWN) +
    shape(`M${x} ${top}L${x + width} ${top + height * 0.75}H${x - width}Z`, GREEN)
  );
};

export const hail = (...stones) =>
  stones.map(([x, y]) => patch(disc(x, y, 4.6), BLUE) + patch(disc(x, y, 2.3), WHITE)).join('');

export const switched = shape(box(4, 17, 56, 30, 15), GREEN) + shape(disc(44, 32, 10), WHITE);
