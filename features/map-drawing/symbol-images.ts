import { overlayCharacter } from '../../ui/symbols';

/** The pictures of a symbol, by the names that the map knows them by: a letter for the table and a number in it. */
export interface SymbolIcon {
  readonly icon: string;
  /** Drawn over the icon. */
  readonly overlay: string | null;
}

const FIRST_CELL = 0x21;
const CELLS = 94;

/** Null for a symbol without a picture. */
export function symbolImageRef(code: string | null | undefined, table: string | null | undefined): SymbolIcon | null {
  const cell = cellOf(code ?? '');
  if (cell === null) return null;
  if ((table ?? '/') === '/') return { icon: `p${cell}`, overlay: null };
  const overlay = cellOf(overlayCharacter(table!) ?? '');
  return { icon: `a${cell}`, overlay: overlay === null ? null : `o${overlay}` };
}

function cellOf(character: string): number | null {
  const cell = character.charCodeAt(0) - FIRST_CELL;
  return cell >= 0 && cell < CELLS ? cell : null;
}
