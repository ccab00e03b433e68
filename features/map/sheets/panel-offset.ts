import { Published } from '../../../seam/service';
import type { MapArea } from '../canvas/map-area';

/** How far the panel of a wide window was dragged from its place at the top right. */
interface PanelOffset {
  readonly x: number;
  readonly y: number;
}

export const PANEL_WIDTH = 380;
export const PANEL_INSET = 16;
export const PANEL_HOME: PanelOffset = { x: 0, y: 0 };
/** So much of the panel stays above the map's lower edge. */
const PANEL_KEEP_VISIBLE = 96;

/** The same for every sheet, until the window is closed. */
export const panelOffset = new Published<PanelOffset>(PANEL_HOME);

interface PanelArea {
  readonly width: number;
  readonly height: number;
  readonly panelWidth: number;
  readonly inset: number;
}

/** Keeps the panel on the map: it moves left and down from its place, until it meets the other side. */
export function clampPanelOffset(offset: PanelOffset, { width, height, panelWidth, inset }: PanelArea): PanelOffset {
  if (width <= 0 || height <= 0) return offset;
  const left = Math.min(0, panelWidth + 2 * inset - width);
  const down = Math.max(0, height - inset - PANEL_KEEP_VISIBLE);
  return { x: between(left, offset.x, 0), y: between(0, offset.y, down) };
}

/** The map beside the panel, as the insets that lead to it: on whichever side there is more of it. */
export function sidesByPanel(area: MapArea, offset: PanelOffset): { readonly left: number; readonly right: number } {
  const { x } = clampPanelOffset(offset, panelArea(area));
  const right = area.controls + PANEL_INSET - x;
  const left = area.width - right - PANEL_WIDTH;
  return left >= right - area.controls
    ? { left: 0, right: right + PANEL_WIDTH }
    : { left: left + PANEL_WIDTH, right: area.controls };
}

export function panelArea({ width, height, controls }: MapArea): PanelArea {
  return { width, height, panelWidth: PANEL_WIDTH + controls, inset: PANEL_INSET };
}

function between(least: number, value: number, most: number): number {
  return Math.min(most, Math.max(least, value));
}
