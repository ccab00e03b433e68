import { ALTERNATE_CELLS, OVERLAY_CELLS, PRIMARY_CELLS } from '../../assets/symbols';
import { pictureAddress } from '../../native/packed-picture/address';

const TABLES = new Map([
  ['p', PRIMARY_CELLS],
  ['a', ALTERNATE_CELLS],
  ['o', OVERLAY_CELLS],
]);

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
