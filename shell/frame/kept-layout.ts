import { saveState, stateFile } from '../../foundation/state/state-file';
import { Published, type Snapshot } from '../../seam/service';
import type { PaneSection } from '../../ui/navigation/sections';
import { type ListPaneWidths, parseListPaneWidths } from './pane-widths';

const WIDTHS_FILE = 'list-pane.json';
const SIDEBAR_FILE = 'sidebar.json';

const widths = new Published(parseListPaneWidths(textOf(WIDTHS_FILE)));
const collapsed = new Published(textOf(SIDEBAR_FILE) === 'true');

/** How wide the operator has made the lists. Each window keeps its own arrangement. */
export const listWidths: Snapshot<ListPaneWidths> = widths;
export const sidebarCollapsed: Snapshot<boolean> = collapsed;

/** Null gives a list the width back that it starts with. */
export function keepListWidth(section: PaneSection, width: number | null): void {
  const { [section]: _, ...others } = widths.get();
  widths.set(width === null ? others : { ...others, [section]: width });
  saveState(WIDTHS_FILE, widths.get());
}

export function collapseSidebar(now: boolean): void {
  collapsed.set(now);
  saveState(SIDEBAR_FILE, now);
}

function textOf(file: string): string {
  try {
    return stateFile(file).textSync();
  } catch {
    // Nothing was arranged yet.
    return '';
  }
}
