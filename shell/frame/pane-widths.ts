import { isRecord, parseJson } from '../../foundation/json';
import { PANE_SECTIONS, type PaneSection } from '../../ui/navigation/sections';

interface ListPaneSize {
  /** The width that the pane starts with. */
  readonly initial: number;
  readonly min: number;
  readonly max: number;
  /** The least that is left to the page beside it. */
  readonly detail: number;
  /** The pane starts where the page begins, which takes a share of the window. */
  readonly detailStarts?: { readonly share: number; readonly most: number };
}

const USUAL: ListPaneSize = { initial: 440, min: 300, max: 640, detail: 480 };

const SIZES: Partial<Readonly<Record<PaneSection, ListPaneSize>>> = {
  packets: { initial: 4000, min: 420, max: 4000, detail: 420, detailStarts: { share: 0.36, most: 640 } },
  settings: { ...USUAL, initial: 520, min: 360 },
  radio: { ...USUAL, initial: 480, min: 360 },
  nets: { ...USUAL, initial: 460 },
  ota: { ...USUAL, initial: 460, min: 360 },
  stations: { ...USUAL, initial: 600, max: 1000 },
};

export function listPaneSize(section: PaneSection): ListPaneSize {
  return SIZES[section] ?? USUAL;
}

export function initialListPane(section: PaneSection, windowWidth: number): number {
  const { initial, detail, detailStarts } = listPaneSize(section);
  if (!detailStarts) return initial;
  return windowWidth - Math.max(detail, Math.min(detailStarts.most, detailStarts.share * windowWidth));
}

export function clampListPane(section: PaneSection, wanted: number, windowWidth: number): number {
  const { min, max, detail } = listPaneSize(section);
  return Math.round(Math.max(min, Math.min(wanted, max, windowWidth - detail)));
}

export type ListPaneWidths = Partial<Readonly<Record<PaneSection, number>>>;

export function parseListPaneWidths(text: string): ListPaneWidths {
  const stored = parseJson(text);
  if (!isRecord(stored)) return {};
  return Object.fromEntries(
    PANE_SECTIONS.filter((name) => Number.isFinite(stored[name])).map((name) => [name, stored[name]]),
  );
}

/** The column of a page that has something beside it. */
const COLUMN_WIDTH = 860;
const COLUMN_MIN = 640;
const COLUMN_MAX = 1100;
const ASIDE_MIN = 320;
const ASIDE_MAX = 520;
/** The column beside an aside that takes the rest of the window. */
const PAGE_WIDTH = 560;

/** The width of a page that stands alone: only a huge window leaves margins, which would look like a mistake if narrow. */
export function pageWidth(width: number): number {
  return width - COLUMN_MAX < 2 * ASIDE_MIN ? width : COLUMN_MAX;
}

interface AsideLayout {
  readonly column: number;
  readonly aside: number;
}

/** The widths of a page and its aside, or null where they don't fit side by side. */
export function asideLayout(width: number): AsideLayout | null {
  if (width < COLUMN_MIN + ASIDE_MIN) return null;
  const aside = Math.max(ASIDE_MIN, Math.min(ASIDE_MAX, width - COLUMN_WIDTH));
  return { column: Math.round(Math.min(COLUMN_MAX, width - aside)), aside: Math.round(aside) };
}

export function asideFillLayout(width: number): AsideLayout | null {
  if (width < COLUMN_MIN + ASIDE_MIN) return null;
  const column = Math.round(Math.min(PAGE_WIDTH, width - ASIDE_MIN));
  return { column, aside: Math.round(width) - column };
}
