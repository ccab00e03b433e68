/*
 * Builds a table of SVG fragments, looked up by a symbol's character. Helpers such as disc, box
 * and star give path data, which shape, patch and line turn into markup; the strings are then
 * joined, and what comes later is painted over what came before. All of it is put together once,
 * while the module loads, and some entries reuse drawings of the primary table, so that module
 * must have finished loading first and can't import this one in turn. Digits are keys like the
 * others, but JavaScript lists them before the rest, wherever they are written.
 */
import {
  bolt,
  car,
  cloud,
  flake,
  hail,
  house,
  hurricane,
  numbered,
  pennants,
  rain,
  semi,
  sign,
  sun,
  switched,
  tree,
  van,
  waves,
} from './parts.mjs';
import {
  BLUE,
  BROWN,
  box,
  disc,
  GREEN,
  GREY,
  INK,
  letters,
  line,
  mirrored,
  ORANGE,
  PALE,
  patch,
  RED,
  SKY,
  shape,
  star,
  turned,
  WHITE,
  YELLOW,
} from './pen.mjs';
import { primary } from './primary.mjs';

/**
 * Path data of four circles, each given as centre and radius, joined into one path so that they
 * can be stroked and filled together. Each overlaps the next, which makes them a single cloud: the
 * centres 33 33 and 24 24 are about 12.7 apart, less than their radii of 7 and 9 together. A
 * circle that is moved has to keep touching a neighbour, or it floats off on its own. Together
 * they span x 15 to 55 and y 4 to 40.
 */
const puffs = [disc(33, 33, 7), disc(24, 24, 9), disc(36, 20, 10), disc(47, 12, 8)].join('');
/**
 * The outline goes first and the grey over it. The stroke follows each whole circle, also where it
 * runs through its neighbours; the fill then hides those inner arcs and the inner half of the
 * line, so that 6.4 leaves a rim of 3.2 around the cloud as a whole. The other way round, the arcs
 * would show on the grey. With the rim the cloud reaches from about 12 to 58 across and 1 to 43
 * down. Entry E puts it after its scaled drawing and outside that group, so it keeps this size and
 * covers what it overlaps.
 */
const smoke = line(puffs, INK, 6.4) + patch(puffs, GREY);

/** The symbols of table "\". Overlays are drawn over their middle. */
export const alternate = {
  '!': shape('M32 5L61 57H3Z', RED) + line('M32 24V39', WHITE, 6.5) + patch(disc(32, 48.5, 3.7), WHITE),
  '#': shape(star(32, 32, 6, 27, 17), GREEN),
  $: shape(box(7, 7, 50, 50, 8), GREEN) + letters('$', 32, 47, 42, WHITE),
  '%':
    shape('M28 57Q36 36 30 20H54Q48 36 56 57Z', PALE) +
    shape('M5 57Q13 40 9 30H28Q24 40 32 57Z', PALE) +
    line('M33 13q4-8 9-4t9-3', GREY, 4),
  '&': shape('M32 4L60 32 32 60 4 32Z', INK) + patch('M32 13L51 32 32 51 13 32Z', YELLOW),
  "'": shape(star(32, 32, 9, 28, 16), RED) + patch(star(32, 32, 9, 16, 8), YELLOW),
  '(': `<g transform="translate(0 7)">${cloud(PALE)}</g>`,
  ')': `${shape(disc(32, 32, 26), SKY)}<g transform="translate(11 9) scale(0.66)">${primary[':']}</g>`,
  '*':
    flake(32, 32, 25, 5) +
    line(
      'M32 14l-6-6M32 14l6-6M32 50l-6 6M32 50l6 6M16.4 23l-8 2M16.4 23l-2-8M47.6 41l8-2M47.6 41l2 8M16.4 41l-8-2M16.4 41l-2 8M47.6 23l8 2M47.6 23l2-8',
      BLUE,
      4,
    ),
  '+':
    shape('M14 58V37L32 24 50 37V58Z', WHITE) +
    line('M32 24V5M25 11H39', INK, 4.5) +
    patch('M27 58V48a5 5 0 0 1 10 0V58Z', BROWN) +
    line('M9 41L32 24 55 41', BROWN, 5),
  ',': shape(
    'M32 5a11 11 0 0 1 10 15.5A12 12 0 1 1 39 42q1 8 7 14l-6 3Q35 55 32 48 29 55 24 59l-6-3q6-6 7-14a12 12 0 1 1-3-21.5A11 11 0 0 1 32 5Z',
    GREEN,
  ),
  '-': house(BLUE) + line('M8 18V5M56 18V5M8 7Q32 12 56 7', INK, 2.6),
  '.':
    `<path d="${disc(32, 32, 25)}" fill="${WHITE}" stroke="${INK}" stroke-width="3.6" stroke-dasharray="9 6.7"/>` +
    letters('?', 32, 46, 40, RED),
  '/': shape('M32 60Q12 37 12 24a20 20 0 0 1 40 0Q52 37 32 60Z', RED) + shape(disc(32, 24, 7.5), WHITE),
  0: shape(disc(32, 32, 26), SKY),
  ...Object.fromEntries(Array.from('1234567', (digit) => [digit, numbered(digit)])),
  8:
    shape(disc(32, 32, 26), SKY) +
    line('M15 29a24 24 0 0 1 34 0M22 37a14 14 0 0 1 20 0', INK, 4.5) +
    patch(disc(32, 46, 4), INK),
  9:
    shape(box(11, 7, 29, 50, 4), RED) +
    patch(box(17, 13, 17, 13, 2), SKY) +
    line('M41 34h5q3 0 3 4v9q0 4 4 4t4-4V24l-8-8', INK, 3.6),
  ':': cloud() + hail([18, 49], [32, 49], [46, 49], [25, 58], [39, 58]),
  ';': tree(22, 6, 44) + line('M34 39H57M38 39L33 56M53 39L58 56M31 47H60', BROWN, 4),
  '<': pennants(10),
  '>': car(BLUE),
  '?': sign(letters('?', 32, 47, 42, WHITE)),
  '@': hurricane(RED, WHITE),
  A: shape(box(7, 7, 50, 50, 5), YELLOW),
  B: line('M5 22H38q8 0 8-7t-7-7M5 43H48q9 0 9 8t-8 7M5 32.5H24', GREY, 4) + flake(49, 28, 9.5, 3.6),
  C:
    shape(disc(32, 32, 26), RED) +
    patch('M27 8h10V21H27ZM27 43h10V56H27ZM8 27V37H21V27ZM43 27V37H56V27Z', WHITE) +
    `<path d="${disc(32, 32, 11)}" fill="none" stroke="${INK}" stroke-width="3.2"/>`,
  D:
    cloud() +
    patch(
      [
        [16, 47],
        [28, 47],
        [40, 47],
        [22, 56],
        [34, 56],
        [46, 56],
      ]
        .map(([x, y]) => disc(x, y, 2.7))
        .join(''),
      BLUE,
    ),
  E: `<g transform="translate(20 31) scale(0.48)">${primary[':']}</g>${smoke}`,
  F: cloud() + rain([20, 46], [46, 46]) + flake(33, 51, 7.5),
  G: cloud() + flake(19, 51, 7) + flake(43, 51, 7),
  H: sun(32, 23, 9.5, 3.5) + line('M8 40H56M14 49H50M8 58H56', GREY, 5),
  I: `${cloud() + rain([19, 46], [33, 46], [47, 46])}`,
  J: shape('M37 4L12 36H27L21 60 52 25H35L46 4Z', YELLOW),
  K:
    line('M23 20V4', INK, 5) +
    shape(box(17, 18, 30, 41, 5), GREY) +
    patch(box(22.5, 23.5, 19, 11, 1.5), YELLOW) +
    patch([40, 46.5, 53].flatMap((y) => [26, 32, 38].map((x) => disc(x, y, 2))).join(''), INK),
  L:
    shape('M24 22H40L45 58H19Z', WHITE) +
    patch('M23.5 31H40.5L41.8 40H22.2ZM21 49H43L44 56.4H20Z', RED) +
    shape('M24 22V13L32 6 40 13V22Z', YELLOW) +
    line('M16 13L6 9M15 20L5 22M48 13L58 9M49 20L59 22', ORANGE, 3.6),
  M: sign(patch(star(32, 33, 5, 20, 8.5), WHITE), GREEN),
  N:
    shape('M25 9H39L46 44H18Z', RED) +
    patch('M23.2 26H40.8L42.6 35H21.4Z', WHITE) +
    shape('M12 44H52L48 53H16Z', GREY) +
    waves(58),
  O:
    shape('M22 37L10 49V58L23 52M42 37L54 49V58L41 52', RED) +
    shape('M32 4Q44 16 42 38L39 53H25L22 38Q20 16 32 4Z', WHITE) +
    shape(disc(32, 25, 5.5), SKY) +
    shape('M27 53h10L32 61Z', ORANGE),
  P: sign(letters('P', 33, 47, 42, WHITE)),
  Q: primary.Q,
  R: sign(
    line('M18 14V24M23 14V24M28 14V24M23 29V50', WHITE, 3.6) +
      line('M18 24q0 5 5 5t5-5', WHITE, 3.6) +
      patch('M38 50V14Q48 16 47 34H43V50Z', WHITE) +
      line('M40.5 48V34', WHITE, 5),
  ),
  S: turned(
    -35,
    line('M16 32H48') +
      shape(box(2, 23, 17, 18, 1), BLUE) +
      shape(box(45, 23, 17, 18, 1), BLUE) +
      line('M10.5 24V40M53.5 24V40', WHITE, 2) +
      shape(box(24, 21, 16, 22, 3), YELLOW),
  ),
  T: cloud(GREY) + bolt(32, 34) + rain([15, 46], [50, 46]),
  U: sun(32, 32, 13, 7),
  V:
    shape('M18 9H46L60 32 46 55H18L4 32Z', WHITE) +
    patch('M11.5 25.5L20 11.5 27 15.5 18.5 29.5ZM52.5 25.5L44 11.5 37 15.5 45.5 29.5ZM24 45h16v9H24Z', BLUE) +
    patch(disc(32, 33, 4), INK),
  W: sign(`<g transform="translate(10.5 13) scale(0.67)">${cloud()}</g>${line('M18 47H46', YELLOW, 5)}`, BLUE),
  X: sign(letters('Rx', 32, 44, 33, WHITE), GREEN),
  Y:
    shape(box(4, 19, 56, 28, 5), INK) +
    patch(box(10, 25, 28, 16, 2), ORANGE) +
    patch(disc(49, 33, 6), PALE) +
    line('M16 33H32', INK, 4),
  '[':
    shape('M12 33a9 9 0 0 1-2-17.5 12 12 0 0 1 20-7 14 14 0 0 1 21 6 9 9 0 0 1 2 18.5H36L31 46H17L12 33Z', GREY) +
    rain([44, 40], [54, 40]) +
    line('M5 58H59', BROWN, 4.5),
  '\\':
    line('M41 12V4', INK, 6) +
    shape(box(15, 10, 34, 49, 7), YELLOW) +
    patch(box(20.5, 16, 23, 25, 2), INK) +
    patch('M32 19l7 18-7-4-7 4Z', WHITE) +
    patch(disc(32, 50, 3.6), INK),
  '^': shape(
    mirrored([32, 4], [38, 11], [38, 22], [60, 39], [60, 46], [38, 41], [37, 49], [45, 55], [45, 59], [32, 57]),
    GREY,
  ),
  _:
    line('M13 6V59', INK, 5) +
    shape('M14 10L58 17V31L14 38Z', ORANGE) +
    patch('M25 13.4L36 15.1V32.9L25 34.6ZM46 16.7L56.4 18.3V29.7L46 31.3Z', WHITE),
  '`': cloud(GREY) + rain([14, 45], [25, 49], [36, 45], [47, 49]),
  a: shape('M32 4L60 32 32 60 4 32Z', RED) + patch('M32 14L50 32 32 50 14 32Z', WHITE),
  b:
    line('M5 21H40q8 0 8-6.5T41 8M5 32H50q8 0 8 8t-8 8M5 43H34q8 0 8 7t-7 7', BROWN, 4.5) +
    patch(
      [
        [55, 20],
        [57, 27],
        [10, 52],
        [18, 56],
        [47, 57],
        [54, 54],
        [12, 11],
        [22, 8],
      ]
        .map(([x, y]) => disc(x, y, 2.5))
        .join(''),
      ORANGE,
    ),
  c: shape(disc(32, 32, 27), BLUE) + patch('M32 10L52 45H12Z', WHITE),
  d: shape(star(32, 32, 12, 28, 22), YELLOW) + letters('DX', 32, 40.5, 24),
  e: cloud() + rain([17, 46], [33, 46], [49, 46]) + hail([23, 56], [39, 56]),
  f: shape('M17 33H47L39 45 37 54 33 56 31 47Z', GREY) + cloud(GREY),
  g: pennants(7, 29),
  h:
    shape(box(8, 26, 48, 31, 2), WHITE) +
    patch(box(14, 36, 17, 13, 1), SKY) +
    patch(box(37, 36, 12, 20), BROWN) +
    [0, 1, 2, 3]
      .map((index) =>
        shape(
          `M${4 + index * 14} 26L${8 + index * 12} 13H${20 + index * 12}L${18 + index * 14} 26v3q-7 6-14 0Z`,
          index % 2 ? WHITE : RED,
        ),
      )
      .join('') +
    line('M32 13V4M26 6H38'),
  i: sign(patch(star(32, 33, 5, 21, 9), YELLOW), BLUE),
  j:
    shape('M28 8H36L50 52H14Z', ORANGE) +
    patch('M24.8 21H39.2L42.2 30.5H21.8ZM18.8 40H45.2L47.5 47.5H16.5Z', WHITE) +
    shape(box(6, 51, 52, 7, 2), ORANGE),
  k:
    shape('M5 47V24q0-8 8-8H37q4 0 6 3l7 11 5 1q4 1 4 5V47Z', ORANGE) +
    patch('M11 28v-3q0-4 4-4h8v8H11ZM27 21h9q2 0 3 1.5L43 29H27Z', SKY) +
    shape(disc(17, 48, 7), GREY) +
    shape(disc(47, 48, 7), GREY),
  l: `<path d="${box(8, 8, 48, 48, 4)}" fill="${SKY}" stroke="${BLUE}" stroke-width="4" stroke-dasharray="9 6"/>`,
  m: line('M20 44V59M44 44V59', INK, 4.5) + shape(box(4, 13, 56, 31, 4), INK) + letters('123', 32, 37, 24, YELLOW),
  n: shape('M32 5L61 56H3Z', ORANGE),
  o: shape(disc(32, 32, 16), YELLOW),
  p: `<g transform="translate(41 21)">${sun(0, 0, 9, 2.5)}</g><g transform="translate(-1 18)">${cloud()}</g>`,
  r: sign(
    patch(`${disc(20, 17, 4.5)}${disc(44, 17, 4.5)}`, WHITE) +
      patch('M14 24H26V37H23.5V50H16.5V37H14ZM41 24h6L52 40H47.5V50H40.5V40H36Z', WHITE) +
      line('M32 14V50', WHITE, 2.4),
  ),
  s:
    shape('M17 32V21H47V32', WHITE) +
    shape(box(26, 9, 10, 12), RED) +
    shape('M4 31H60L53 50H12Z', INK) +
    patch('M8.5 43h47l-2 6H11Z', RED) +
    waves(56),
  t:
    shape('M8 6H56Q52 17 44 25 46 32 38 39 38 45 32 50L30 59 24 58Q28 52 25 47 17 42 20 33 10 22 8 6Z', GREY) +
    line('M16 16H43M24 27H37M27 38H33', PALE, 3.6),
  u: semi(BLUE),
  v: van(BLUE),
  w:
    house(RED) +
    shape('M4 45q7-6 14 0t14 0 14 0 14 0V59H4Z', SKY) +
    line('M11 53q4-3 8 0t8 0M37 53q4-3 8 0t8 0', BLUE, 3.4),
  x:
    turned(24, shape('M6 34H58L50 50H15Z', BROWN) + line('M26 34V12M26 16H42', INK, 4) + line('M42 34V22', INK, 4)) +
    waves(50, 58),
  y: shape('M4 32Q32 2 60 32 32 62 4 32Z', SKY) + bolt(31, 18),
  z:
    shape('M32 8L61 33H51V57H13V33H3Z', GREEN) +
    patch(disc(32, 29, 5), WHITE) +
    patch('M22 52V44q0-8 10-8t10 8v8Z', WHITE),
  '{': cloud(PALE) + line('M8 48H44M20 57H56', GREY, 4.5),
  '|': switched,
  '~': switched,
};
