/**
 * A quill whose shaft is an antenna: the waves that leave its tip part the vane. The welcome page lets rings start at
 * that tip, so it has to stay where it is in the square.
 */

const DARK = '#201e1d';
const TIP = 'cx="506" cy="187.5"';

const AMBER = `<linearGradient id="amber" gradientUnits="userSpaceOnUse" x1="560" y1="60" x2="400" y2="940">
    <stop offset="0" stop-color="#f8c069"/><stop offset=".45" stop-color="#e8982a"/><stop offset="1" stop-color="#c8700a"/>
  </linearGradient>`;

const quill = ({ vane, shaft, waves, line, tip }) => `${AMBER}
  <mask id="waves">
    <rect width="1000" height="1000" fill="#fff"/>
    <g fill="none" stroke="#000" stroke-width="${line}">
      ${waves.map((radius) => `<circle ${TIP} r="${radius}"/>`).join('')}
      <path d="${shaft}" stroke-width="${line * 2.2}"/>
    </g>
    <circle ${TIP} r="${tip * 1.9}"/>
  </mask>
  <path d="${vane}" fill="url(#amber)" mask="url(#waves)"/>
  <path d="${shaft}" fill="none" stroke="url(#amber)" stroke-width="${line}" stroke-linecap="round"/>
  <circle ${TIP} r="${tip}" fill="url(#amber)"/>`;

const QUILL = quill({
  vane: 'M517 57C583 69 620 136 642 193C670 276 670 366 652 451C633 540 593 626 532 694C478 758 381 806 303 755L351 661C283 634 260 555 264 487C267 424 283 361 306 303C328 247 358 194 395 146C428 109 465 64 517 57Z',
  shaft: 'M506 187.500Q456 536 187 947',
  waves: [150, 262, 374, 486],
  line: 24,
  tip: 32,
});

/** For the size of a browser's tab, where finer lines would blur. */
const BOLD_QUILL = quill({
  vane: 'M518 53C589 65 637 133 664 195C700 281 704 378 687 468C668 562 625 653 557 722C492 794 378 828 293 770L343 676C268 645 232 563 234 486C234 421 251 357 277 298C302 241 337 189 379 143C417 104 461 61 518 53Z',
  shaft: 'M506 187.500Q455 534 188 943',
  waves: [190, 350],
  line: 46,
  tip: 56,
});

/** In the middle of its square, as the edges of icons ask for. */
const centred = (figure, scale) =>
  `<g transform="translate(500 500) scale(${scale}) translate(-425 -505)">${figure}</g>`;

const svg = (content) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 1000 1000">${content}</svg>\n`;

export const logo = svg(QUILL);
export const icon = svg(`<rect width="1000" height="1000" fill="${DARK}"/>${centred(QUILL, 0.88)}`);
/** Android cuts this one into the shape of the day and lays a colour of its own under it. */
export const adaptiveIcon = svg(centred(QUILL, 0.58));
export const tabIcon = svg(`<rect width="1000" height="1000" rx="220" fill="${DARK}"/>${centred(BOLD_QUILL, 0.94)}`);
