/** What the first run asks about: a radio in the hand, one on the table, or none yet. */

const DISPLAY = 'url(#display)';
/**
 * Drawn straight onto the lit display, so it has to stay dark against both ends of that gradient,
 * #ffd98a and #f3aa3c.
 */
const INK = '#3a2205';

/**
 * Content comes after wall and table, so it is painted over them; the table's upper edge is at y
 * 226. The gradients run downwards and stretch over the box of whatever shape uses them, so a flat
 * horizontal line, whose box has no height, can't be painted with one: such lines need a plain
 * colour. DISPLAY and the "url(#case)" fills find their gradients only inside this frame.
 */
const scene = (content) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 300 300">
  <linearGradient id="wall" x2="0" y2="1"><stop stop-color="#f7d9a8"/><stop offset="1" stop-color="#e3a04a"/></linearGradient>
  <linearGradient id="table" x2="0" y2="1"><stop stop-color="#a9671b"/><stop offset="1" stop-color="#8a5213"/></linearGradient>
  <linearGradient id="case" x2="0" y2="1"><stop stop-color="#4a4543"/><stop offset=".12" stop-color="#383432"/><stop offset="1" stop-color="#242120"/></linearGradient>
  <linearGradient id="display" x2="0" y2="1"><stop stop-color="#ffd98a"/><stop offset="1" stop-color="#f3aa3c"/></linearGradient>
  <linearGradient id="knob" x2="0" y2="1"><stop stop-color="#6b6461"/><stop offset="1" stop-color="#2a2625"/></linearGradient>
  <linearGradient id="sea" x2="0" y2="1"><stop stop-color="#bcd9e2"/><stop offset="1" stop-color="#93c0cf"/></linearGradient>
  <rect width="300" height="300" fill="url(#wall)"/>
  <rect y="226" width="300" height="74" fill="url(#table)"/>
  <path d="M0 227.500h300" stroke="#c98533" stroke-width="3"/>
  ${content}
</svg>`;

/**
 * Takes the upper left corner. It has to come before the thing that throws it, which then hides
 * all but the rim: under the handheld it spans x 88 to 214 and ends at y 288, while the case spans
 * 95 to 207 and ends at 285.
 */
const shadow = (x, y, width) =>
  `<rect x="${x}" y="${y}" width="${width}" height="8" rx="4" fill="#5f370a" opacity=".5"/>`;
/**
 * One row: xs holds the left edges, so the gaps follow from the width. 110, 140 and 170 with a
 * width of 22 leave 8 between keys. The empty join keeps commas out of the markup.
 */
const keys = (xs, y, width, height) =>
  xs.map((x) => `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="4" fill="#5b5451"/>`).join('');
/**
 * The point of the pin is at 0 0, so x and y name the place it marks, and scaling after the move
 * leaves that point where it is. At size 0.72 the top is 43 × 0.72, about 31, above it.
 */
const pin = (x, y, size, colour) => `<g transform="translate(${x} ${y}) scale(${size})">
  <path d="M0-43a17 17 0 0 1 17 17C17-14 0 0 0 0S-17-14-17-26A17 17 0 0 1 0-43z" fill="${colour}"/>
  <circle cy="-26" r="6.500" fill="#fff"/>
</g>`;

/**
 * Antenna, knobs and side button come before the case, which covers their ends: the antenna
 * reaches down to y 128 and the case begins at 120. The waves are centred on the antenna at x 119,
 * with arcs starting 28 and 45 to either side, so they have to move with it.
 */
export const handheld = scene(`
  <g fill="none" stroke="#fff" stroke-linecap="round" stroke-width="6" opacity=".6">
    <path d="M91 34a22 22 0 0 0 0 32M74 22a40 40 0 0 0 0 56M147 34a22 22 0 0 1 0 32M164 22a40 40 0 0 1 0 56"/>
  </g>
  ${shadow(88, 280, 126)}
  <path d="M113 128V46a6 6 0 0 1 12 0v82z" fill="#1d1a19"/><path d="M116 112V46" stroke="#4a4543" stroke-width="2"/>
  <rect x="109" y="100" width="20" height="26" rx="4" fill="#2d2928"/>
  <rect x="150" y="106" width="22" height="22" rx="4" fill="#2d2928"/>
  <path d="M155 108v12M161 108v12M167 108v12" stroke="#59524f" stroke-width="2"/>
  <rect x="181" y="113" width="15" height="14" rx="3" fill="#d17d0c"/>
  <rect x="90" y="150" width="10" height="46" rx="5" fill="#1d1a19"/>
  <rect x="95" y="120" width="112" height="165" rx="17" fill="url(#case)"/>
  <path d="M112 122.500h78" stroke="#6b6461" stroke-width="2" stroke-linecap="round"/>
  <rect x="108" y="136" width="86" height="47" rx="7" fill="#151312"/>
  <rect x="112" y="140" width="78" height="39" rx="4" fill="${DISPLAY}"/>
  <text x="151" y="161" text-anchor="middle" font-family="mono" font-size="16" fill="${INK}">144.800</text>
  <path d="M120 170h28M155 170h10M172 170h10" stroke="${INK}" stroke-width="4" stroke-linecap="round"/>
  ${keys([110, 140, 170], 194, 22, 12)}${keys([110, 140, 170], 212, 22, 12)}
  <path d="M119 239h64M119 250h64M119 261h64M129 272h44" stroke="#171514" stroke-width="5" stroke-linecap="round"/>`);

/**
 * The cable is drawn first because both its ends lie under something later: it starts at 62 191
 * behind the radio and ends at 70 254 behind the small box. The box and its shadow come last, as
 * they stand in front.
 */
export const tnc = scene(`
  <path d="M62 191C16 191 20 258 70 254" fill="none" stroke="#1d1a19" stroke-width="6" stroke-linecap="round"/>
  ${shadow(50, 222, 206)}
  <path d="M72 212h16v14H72zM212 212h16v14h-16z" fill="#171514"/>
  <rect x="42" y="92" width="218" height="126" rx="14" fill="url(#case)"/>
  <path d="M60 94.500h182" stroke="#6b6461" stroke-width="2" stroke-linecap="round"/>
  <rect x="58" y="110" width="124" height="66" rx="8" fill="#151312"/>
  <rect x="63" y="115" width="114" height="56" rx="4" fill="${DISPLAY}"/>
  <text x="120" y="146" text-anchor="middle" font-family="mono" font-size="24" fill="${INK}">144.800</text>
  <path d="M74 159h48M134 159h10M155 159h10" stroke="${INK}" stroke-width="4" stroke-linecap="round"/>
  ${keys([60, 92, 124, 156], 189, 25, 13)}
  <circle cx="221" cy="144" r="29" fill="#171514"/><circle cx="221" cy="144" r="25" fill="url(#knob)"/>
  <path d="M221 124v12" stroke="#f3aa3c" stroke-width="4" stroke-linecap="round"/>
  <g fill="#5b5451"><circle cx="203" cy="195" r="5.500"/><circle cx="221" cy="195" r="5.500"/></g>
  <circle cx="239" cy="195" r="5.500" fill="#d17d0c"/>
  ${shadow(66, 273, 120)}
  <rect x="66" y="238" width="118" height="38" rx="8" fill="#eee6dc"/>
  <text x="80" y="263" font-family="mono" font-size="17" fill="#3b3431">TNC</text>
  <circle cx="136" cy="257" r="5" fill="#2c9a52"/><circle cx="152" cy="257" r="5" fill="#e59a2b"/><circle cx="168" cy="257" r="5" fill="#c9bfb3"/>`);

/**
 * The clip cuts the map to the screen's rounded corners, and halves the dot of the trail that
 * starts on its lower edge at y 197. Dashes of 1 with round ends make the trail dotted. It ends at
 * 168 136, exactly where the first pin has its point, so the two have to move together. The pins
 * follow the clipped group and are not cut.
 */
export const none = scene(`
  <g fill="none" stroke="#fff" stroke-width="6" stroke-linecap="round" opacity=".8">
    <path d="M138 44a17 17 0 0 1 24 0M126 32a34 34 0 0 1 48 0"/>
  </g>
  <circle cx="150" cy="56" r="5" fill="#fff" opacity=".9"/>
  ${shadow(24, 226, 252)}
  <rect x="51" y="71" width="198" height="140" rx="11" fill="#242120"/>
  <clipPath id="screen"><rect x="61" y="81" width="178" height="116" rx="3"/></clipPath>
  <g clip-path="url(#screen)" fill="none">
    <path d="M61 81h178v116H61z" fill="url(#sea)"/>
    <path d="M61 152c30-22 46 6 76-8s34-44 62-40 24-18 40-18v111H61z" fill="#f6efe2"/>
    <path d="M61 182c40-12 60 4 92-14s44-34 86-32" stroke="#d9c9ae" stroke-width="4"/>
    <path d="M96 197c8-20 30-18 38-38s28-20 34-23" stroke="#e08c1a" stroke-width="4.500" stroke-linecap="round" stroke-dasharray="1 9"/>
  </g>
  ${pin(168, 136, 1, '#d17d0c')}${pin(98, 163, 0.72, '#3d6fb8')}${pin(214, 174, 0.72, '#2c7a45')}
  <path d="M28 211h244v5l-9 10a7 7 0 0 1-6 3H43a7 7 0 0 1-6-3l-9-10z" fill="#4a4543"/>
  <path d="M28 211h244v5H28z" fill="#6b6461"/><path d="M126 211h48v4a4 4 0 0 1-4 4h-40a4 4 0 0 1-4-4z" fill="#2d2928"/>`);
