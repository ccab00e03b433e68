import {
  car,
  computer,
  cross,
  eye,
  house,
  hurricane,
  numbered,
  plate,
  semi,
  sign,
  switched,
  tower,
  van,
  waves,
} from './parts.mjs';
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

/** The symbols of table "/". */
export const primary = {
  '!': shape('M32 6q11 6 22 5 3 34-22 47-25-13-22-47 11 1 22-5Z', BLUE) + shape(star(32, 31, 5, 14, 6), YELLOW),
  '#': shape(star(32, 32, 6, 27, 16), GREEN) + shape(disc(32, 32, 8.5), WHITE),
  $: shape(
    'M15 7l9 2q2 1 2 3l1 9q0 2-2 3l-5 3q5 11 14 16l4-5q1-1 3-1l9 2q2 1 2 3l1 9q0 3-3 4-18 3-33-15T11 11q1-4 4-4Z',
    RED,
  ),
  '%': plate('DX', ORANGE, 30),
  '&': shape('M32 4L60 32 32 60 4 32Z', BLUE) + letters('HF', 32, 41, 25, WHITE),
  "'": shape(
    mirrored([32, 6], [36, 9], [37, 20], [59, 24], [59, 32], [37, 35], [35, 48], [44, 52], [44, 58], [32, 56]),
    RED,
  ),
  '(':
    shape('M4.5 49V33H40V29H49q2 0 3 2l6 9q1.5 2 1.5 3v6Z', WHITE) +
    patch('M44 33h4.5l5 7.5H44Z', SKY) +
    shape('M22 33l-5-7h10Z', GREY) +
    turned(-32, shape('M4 16H36Q33 28 20 28T4 16Z', PALE) + line('M20 17V7'), 20, 20) +
    shape(disc(15, 50, 5.5), GREY) +
    shape(disc(48, 50, 5.5), GREY),
  ')': sign(
    patch(disc(29, 15.5, 4.5), WHITE) +
      line('M29 24V35H40L45 47M30 28.5H38', WHITE, 4.5) +
      line('M24 31a10.5 10.5 0 1 0 13.5 13.5', WHITE, 4),
  ),
  '*':
    line('M6 54H50q6 0 8-5M16 54v-6M44 54V46', INK, 4.5) +
    shape('M6 44q4-9 14-9h12l7-9 8 1-3 7 12 6q2 2 0 5H8Z', BLUE) +
    line('M36 28l-3-7h-5', INK, 4),
  '+': shape(box(7, 7, 50, 50, 8), WHITE) + cross(32, 32, 36, 13, RED),
  ',': shape(
    'M32 4q9 10 6 22-1 5-1 7 4 0 5-6 2-9 10-8 7 2 6 10-1 8-10 8-3 0-5-2-1 5-6 7l-1 3 4 9-8 6-8-6 4-9-1-3q-5-2-6-7-2 2-5 2-9 0-10-8-1-8 6-10 8-1 10 8 1 6 5 6 0-2-1-7-3-12 6-22Z',
    GREEN,
  ),
  '-': house(RED),
  '.': bar('M14 14L50 50M50 14L14 50', RED, 7),
  '/': shape(disc(32, 32, 17), RED),
  ...Object.fromEntries(Array.from('0123456789', (digit) => [digit, numbered(digit)])),
  ':':
    shape('M33 5q2 11 11 19t8 17q-1 17-20 17T12 42q0-9 6-15 1 7 5 9 1-18 10-31Z', RED) +
    patch('M33 28q9 9 9 17 0 9-10 9t-10-9q0-5 3-8 2 3 4 3 0-7 4-12Z', YELLOW),
  ';': shape('M32 12L60 53H4Z', GREEN) + patch('M32 23L43 53H21Z', INK) + line('M32 12l-4-6M32 12l4-6'),
  '<':
    line('M14 45L24 30H42L50 45M42 30L38 19h-6', INK, 4) +
    shape('M19 26h13l4 4h8l-4 11H25Z', RED) +
    shape(disc(14, 45, 9.5), PALE) +
    shape(disc(50, 45, 9.5), PALE) +
    patch(disc(14, 45, 3), INK) +
    patch(disc(50, 45, 3), INK),
  '=':
    shape('M8 46V14H26V26H36V13h9V26q12 0 12 10V46Z', GREEN) +
    patch(box(12.5, 18.5, 9, 9), SKY) +
    shape(disc(16, 48, 7), GREY) +
    shape(disc(33, 48, 7), GREY) +
    shape(disc(49, 48, 7), GREY),
  '>': car(RED),
  '?':
    shape(box(11, 6, 42, 52, 5), PALE) +
    patch(`${box(17, 13, 30, 9, 2)}${box(17, 27, 30, 9, 2)}${box(17, 41, 30, 9, 2)}`, BLUE) +
    patch(`${disc(42, 17.5, 2.3)}${disc(42, 31.5, 2.3)}${disc(42, 45.5, 2.3)}`, WHITE),
  '@': hurricane(WHITE, RED),
  A:
    shape('M23 18V11q0-4 4-4H37q4 0 4 4V18', 'none') +
    shape(box(5, 17, 54, 38, 6), RED) +
    cross(32, 36, 27, 9.5, WHITE),
  B: computer(letters('BBS', 32, 34.5, 19, WHITE), GREEN),
  C:
    line('M20 8L42 52', INK, 4.5) +
    shape('M17 3l6 1 4 12-6 2-6-9Z', BROWN) +
    shape('M3 32q8 4 29 4t29-4q-3 18-16 18H19Q6 50 3 32Z', ORANGE),
  E: eye(BLUE),
  F:
    shape('M22 33V12H42L45 30', SKY) +
    shape('M20 30H52q6 0 6 6v9H20Z', GREEN) +
    line('M51 30V18', INK, 4) +
    shape(disc(21, 42, 14), GREY) +
    patch(disc(21, 42, 5), INK) +
    shape(disc(49, 48, 8), GREY),
  G:
    shape(box(7, 7, 50, 50, 3), WHITE) +
    patch(box(24, 24, 16, 16), ORANGE) +
    line('M23.7 7V57M40.3 7V57M7 23.7H57M7 40.3H57'),
  H: sign(
    line('M14 19V47M14 40H50M50 47V36', WHITE, 5) +
      patch('M27 28H43q7 0 7 7v3H27Z', WHITE) +
      patch(disc(20.5, 31, 4), WHITE),
  ),
  I:
    shape(disc(32, 32, 25), SKY) +
    line(
      'M7 32H57M32 7V57M32 7q-13 9-13 25t13 25M32 7q13 9 13 25t-13 25M11.5 19.5q20 9 41 0M11.5 44.5q20-9 41 0',
      BLUE,
      3,
    ),
  K:
    shape('M17 30V45q15 10 30 0V30Z', BLUE) +
    shape('M32 11L61 25 32 39 3 25Z', BLUE) +
    line('M32 25L54 29V43') +
    shape(disc(54, 45, 3), YELLOW),
  L: computer(patch(disc(32, 22, 5), WHITE) + patch('M21 41q0-12 11-12t11 12Z', WHITE)),
  M: computer(letters('M', 32, 36, 24, WHITE), GREY),
  N: plate('NTS', BLUE, 23),
  O:
    line('M21 37L27 49M43 37L37 49') +
    shape('M32 4q22 0 22 19 0 11-14 20H24Q10 34 10 23 10 4 32 4Z', RED) +
    patch('M32 5.6q8 6 8 18t-4 18H28q-4-6-4-18t8-18Z', YELLOW) +
    shape(box(25, 49, 14, 10, 2), BROWN),
  P: shape(box(27, 9, 10, 8, 2), BLUE) + car(WHITE) + patch(box(7, 33, 50, 5), BLUE),
  Q: shape(disc(32, 32, 26), WHITE) + line('M8 33h9l5-9 6 20 7-30 6 28 4-9h11', RED, 4.5),
  R:
    shape('M4.5 47V17q0-4 4-4H50q4 0 5 4l4.5 16V47Z', WHITE) +
    patch('M6 35H58.5v5H6Z', ORANGE) +
    patch(`${box(10, 20, 12, 10, 1)}M46 19h4l3.5 12H46Z`, SKY) +
    patch(box(28, 20, 10, 25, 1), BROWN) +
    shape(disc(17, 48, 6), GREY) +
    shape(disc(48, 48, 6), GREY),
  S:
    shape(mirrored([32, 4], [38, 11], [40, 28], [56, 46], [56, 52], [40, 52], [39, 58], [32, 58]), WHITE) +
    patch('M32 6l4 5q-4 3-8 0Z', INK) +
    line('M32 40V57') +
    patch(`M43 39L53 48H43ZM21 39L11 48H21Z`, GREY),
  T: computer(
    patch(box(11, 14, 42, 27, 2), SKY) + patch('M11 41L24 24l8 9 6-6L53 41Z', GREEN) + patch(disc(43, 21, 4), YELLOW),
  ),
  U:
    shape(box(4.5, 13, 55, 34, 6), YELLOW) +
    patch(`${box(10, 19, 9, 11, 1)}${box(22, 19, 9, 11, 1)}${box(34, 19, 9, 11, 1)}${box(46, 19, 9, 11, 1)}`, SKY) +
    shape(disc(17, 48, 6), GREY) +
    shape(disc(47, 48, 6), GREY),
  V:
    line('M32 18L20 5M32 18L44 5', INK, 3.6) +
    shape(box(6, 17, 52, 39, 6), BROWN) +
    patch(box(11, 22, 33, 29, 5), SKY) +
    letters('TV', 27.5, 43, 19, INK) +
    patch(`${disc(51, 28, 2.8)}${disc(51, 36, 2.8)}`, WHITE),
  W:
    line('M18 59L25 38M46 59L39 38M21.5 49H42.5', INK, 4.5) +
    shape(disc(32, 23, 18.5), WHITE) +
    line('M15 17L32 13 49 17M15 30L32 13 49 30M23 39L15 17M41 39L49 17M15 30H49', BLUE, 2.2),
  X:
    line('M10 12H54M32 12V22', INK, 4.5) +
    shape('M44 22q14 2 14 15 0 9-10 9H34q-9 0-13-9L6 33V24h4l4 4H28q4-6 16-6Z', BLUE) +
    patch('M42 26.5q10 1 11 9H42Z', SKY) +
    line('M26 54H56M36 46v8M48 46v8', INK, 4),
  Y: shape('M29 5V42H8Z', WHITE) + shape('M35 12L55 42H35Z', RED) + shape('M5 46H59q-4 12-14 12H19Q9 58 5 46Z', BROWN),
  Z: computer(letters('W', 32, 36, 24, WHITE)),
  '[':
    bar('M32 22L30 36 38 45 40 56M30 36L24 56M31 24L22 30 20 37M33 24L41 32 47 33', BLUE, 5) +
    shape(disc(34, 11, 6.5), BLUE),
  '\\': shape('M32 6L60 55H4Z', YELLOW) + letters('DF', 32, 50, 20),
  ']': shape(box(5, 13, 54, 38, 4), WHITE) + line('M6.5 16L32 36 57.5 16') + line('M7 48L24 31M57 48L40 31', INK, 2.4),
  '^': shape(
    mirrored([32, 4], [37, 11], [37, 23], [60, 40], [60, 46], [37, 39], [36, 49], [45, 55], [45, 59], [32, 57]),
    BLUE,
  ),
  _: shape(disc(32, 32, 26), BLUE) + letters('WX', 32, 40.5, 23, WHITE),
  '`':
    line('M32 36L22 57H42Z', INK, 4) +
    turned(-35, shape('M10 24H54Q50 44 32 44T10 24Z', PALE) + line('M32 26V10') + patch(disc(32, 9, 4), RED)),
  a: shape(box(20, 8, 10, 8, 2), RED) + van(WHITE) + cross(21, 30, 19, 6.5, RED),
  b:
    line('M15 43L26 24H42L49 43M26 24L34 43H15M34 43L42 24L40 17H46M22 24H29M26 24L24 19M20 19H28', RED, 4) +
    line(`${disc(15, 43, 10.5)}${disc(49, 43, 10.5)}`, INK, 4),
  c: line('M12 6V59', INK, 5) + shape('M13 8H57V42H13Z', WHITE) + patch('M14.6 9.6V40.4H55.4Z', GREEN),
  d:
    shape('M6 57V25L32 8 58 25V57Z', RED) +
    shape('M16 57V34H48V57Z', PALE) +
    line('M17 42H47M17 50H47', GREY, 3) +
    patch('M32 13q6 5 6 9 0 5-6 5t-6-5q0-2 1.5-4l2 2Z', YELLOW),
  e:
    shape('M20 58q-1-14 7-22-6 3-12 3-3 5-7 3-4-3-3-7L17 18q2-6 9-8l1-7 6 6q16 3 21 18 4 14 2 31Z', BROWN) +
    patch(disc(24, 20, 2.4), INK) +
    line('M36 11q12 6 14 20t1 25', INK, 4),
  f:
    line('M8 17L40 10M8 24L42 16M15 16v6M24 14v6M33 12v6', INK, 3) +
    shape('M4.5 47V26H37V18H49q4 0 5 4l5 12V47Z', RED) +
    patch('M42 22.5h6.5l4.5 10.5H42Z', SKY) +
    patch(box(6, 36, 52, 4), WHITE) +
    shape(disc(17, 48, 6), GREY) +
    shape(disc(47, 48, 6), GREY),
  g: shape(
    mirrored([32, 10], [35, 15], [35, 24], [61, 27], [61, 32], [35, 34], [34, 48], [42, 51], [42, 55], [32, 54]),
    WHITE,
  ),
  h: sign(letters('H', 32, 47, 42, WHITE)),
  i:
    patch('M4 56q28-22 56 0Z', YELLOW) +
    line('M4 56q28-22 56 0Z') +
    line('M31 46Q30 32 35 20', INK, 8) +
    line('M31 46Q30 32 35 20', BROWN, 3.5) +
    shape(
      'M35 20Q26 6 12 15 24 16 26 18 16 20 13 31 24 24 35 20 47 22 53 33 53 22 44 17 50 14 58 18 48 4 35 20Z',
      GREEN,
    ),
  j:
    line('M16 30V14H40L46 30', INK, 3.6) +
    shape('M5 46V29H38L58 31V46Z', GREEN) +
    shape(disc(17, 47, 7.5), GREY) +
    shape(disc(47, 47, 7.5), GREY),
  k:
    shape('M4.5 46V31H26V17H38q4 0 6 3l6 11 5 1q4 1 4 5v9Z', BLUE) +
    patch('M31 22h6q2 0 3 2l4 7H31Z', SKY) +
    shape(disc(16, 47, 6), GREY) +
    shape(disc(47, 47, 6), GREY),
  l:
    shape(box(12, 11, 40, 29, 4), PALE) +
    patch(box(17, 16, 30, 19, 1), BLUE) +
    shape('M12 41H52L60 53H4Z', GREY) +
    line('M18 47H46', INK, 3),
  m:
    line('M30 46V50Q30 58 40 58T52 50V36', INK, 4) +
    shape(box(15, 6, 30, 40, 10), GREY) +
    line('M23 15H37M23 22H37M23 29H37', INK, 3.4),
  n: shape(disc(32, 32, 25), WHITE) + shape(disc(32, 32, 13), INK),
  o: plate('EOC', RED, 22),
  p:
    shape('M6 20l9-2 3-8 6 6 3 10H46q6 0 9-10l4 3q0 9-5 14V57H46V44H28V57H20V36L13 28q-7 0-7-8Z', BROWN) +
    patch(disc(16, 20, 2), INK),
  q: shape(box(7, 7, 50, 50, 3), WHITE) + patch(box(32, 8.6, 23.4, 23.4), ORANGE) + line('M32 7V57M7 32H57'),
  r: tower + line('M20 8a14 14 0 0 0 0 20M44 8a14 14 0 0 1 0 20M12 3a22 22 0 0 0 0 30M52 3a22 22 0 0 1 0 30', RED, 4),
  s: shape('M22 33L27 21H42L48 33Z', SKY) + shape('M4 33H60L52 49H12Z', RED) + waves(55),
  t: sign(
    patch(box(12, 20, 21, 20, 2), WHITE) +
      patch('M35 26H44L51 34V40H35Z', WHITE) +
      patch(`${disc(19, 43, 5)}${disc(43, 43, 5)}`, WHITE),
  ),
  u: semi(RED),
  v: van(GREEN),
  w: sign(patch('M32 12q14 17 14 26a14 14 0 0 1-28 0q0-9 14-26Z', WHITE)),
  x: computer(letters('X', 32, 36, 24, WHITE), INK),
  y: house(RED) + line('M32 10V4M14 6H50M17 2V10M26 2V10M38 2V10M47 2V10'),
  '|': switched,
  '~': switched,
};
