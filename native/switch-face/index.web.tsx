import type { CSSProperties } from 'react';
import type { SwitchFaceComponent } from './api';

const WIDTH = 44;
const HEIGHT = 26;
const GAP = 3;
const THUMB = HEIGHT - 2 * GAP;

const TRACK: CSSProperties = {
  width: WIDTH,
  height: HEIGHT,
  borderRadius: HEIGHT / 2,
  transition: 'background-color 140ms',
  // Where the system sets the colours of pages, the whole switch would be gone.
  forcedColorAdjust: 'none',
};

const DISC: CSSProperties = {
  width: THUMB,
  height: THUMB,
  margin: GAP,
  borderRadius: THUMB / 2,
  background: '#ffffff',
  boxShadow: '0 1px 3px rgba(0,0,0,0.3)',
  transition: 'transform 140ms cubic-bezier(0.2, 0, 0, 1)',
  display: 'inline-block',
};

/** Browsers have no switch, only a box to tick. */
export const SwitchFace: SwitchFaceComponent = ({ value, onColor, offColor }) => (
  <div style={{ ...TRACK, backgroundColor: value ? onColor : offColor }}>
    <div style={{ ...DISC, transform: value ? `translateX(${WIDTH - HEIGHT}px)` : 'none' }} />
  </div>
);
