export const CONTROL_SIZE = 42;
export const CONTROL_GAP = 8;
const CONTROLS_RIGHT = 12;
export const CONTROLS_BOTTOM = 48;
/** Several columns stand lower, and further from the edge: the map's attribution is there. */
const CONTROLS_RIGHT_SHORT = 40;
const CONTROLS_BOTTOM_SHORT = 12;
export const CONTROLS_TOP = 12;

interface ControlColumns {
  /** How many controls each column has, from left to right. */
  readonly sizes: readonly number[];
  readonly right: number;
  readonly bottom: number;
  readonly width: number;
}

/** One column where the map is high enough; else as many as it takes, the rightmost ones full. */
export function controlColumns(count: number, height: number | null): ControlColumns {
  const fitsOne = height === null || extent(count) <= height - CONTROLS_BOTTOM - CONTROLS_TOP;
  if (count === 0 || fitsOne) {
    const sizes = count === 0 ? [] : [count];
    return { sizes, right: CONTROLS_RIGHT, bottom: CONTROLS_BOTTOM, width: extent(sizes.length) };
  }
  const room = height - CONTROLS_BOTTOM_SHORT - CONTROLS_TOP;
  const most = Math.max(1, Math.floor((room + CONTROL_GAP) / (CONTROL_SIZE + CONTROL_GAP)));
  const sizes: number[] = [];
  for (let left = count; left > 0; left -= most) sizes.unshift(Math.min(most, left));
  return { sizes, right: CONTROLS_RIGHT_SHORT, bottom: CONTROLS_BOTTOM_SHORT, width: extent(sizes.length) };
}

function extent(controls: number): number {
  return controls === 0 ? 0 : controls * (CONTROL_SIZE + CONTROL_GAP) - CONTROL_GAP;
}
