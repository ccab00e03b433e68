import { ALTERNATE_CELLS, OVERLAY_CELLS, PRIMARY_CELLS } from '../../assets/symbols';
import { pictureAddress } from '../../native/packed-picture/address';
import { overlayCharacter } from '../../ui/symbols';

/** The pictures of a symbol, by the names that the map knows them by: a letter for the table and a number in it. */
export interface SymbolIcon {
  readonly icon: string;
  /** Drawn over the icon. */
  readonly overlay: string | null;
}

const TABLES = new Map([
  ['p', PRIMARY_CELLS],
  ['a', ALTERNATE_CELLS],
  ['o', OVERLAY_CELLS],
]);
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

/** Where each of the pictures lies. One that can't be had is left out. */
export async function resolveSymbolImages(names: readonly string[]): Promise<Readonly<Record<string, string>>> {
  const addresses = await Promise.all(names.map(addressOf));
  return Object.fromEntries(
    names.flatMap((name, index) => {
      const address = addresses[index];
      return address ? [[name, address]] : [];
    }),
  );
}

async function addressOf(name: string): Promise<string | null> {
  const picture = TABLES.get(name.charAt(0))?.[Number.parseInt(name.slice(1), 10)];
  // A marker without its picture still has its label; the next list asks for it again.
  return picture === undefined ? null : pictureAddress(picture).catch(() => null);
}
