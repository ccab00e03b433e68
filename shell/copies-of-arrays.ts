/*
 * Adds copying methods to `Array.prototype` as soon as it is loaded, but only those the engine
 * lacks; on the desktop their names are left on `globalThis`.
 */
import { isDesktop } from '../foundation/desktop';

type List = unknown[];

/** Chrome 109, the last one for Windows 7 and 8.1, and Firefox before 115 lack these methods of arrays. */
const METHODS = {
  toReversed(this: List) {
    return [...this].reverse();
  },
  toSorted(this: List, ...how: Parameters<List['sort']>) {
    return [...this].sort(...how);
  },
  toSpliced(this: List, ...change: Parameters<List['splice']>) {
    const copy = [...this];
    copy.splice(...change);
    return copy;
  },
  with(this: List, index: number, value: unknown) {
    return this.toSpliced(index, 1, value);
  },
};

const lacking = Object.entries(METHODS).filter(([name]) => !(name in Array.prototype));
// Properties defined this way are not enumerable, so a `for...in` over an array doesn't come
// across them.
for (const [name, value] of lacking) Object.defineProperty(Array.prototype, name, { value });
if (isDesktop()) globalThis.__APRS_ENGINE_FILLED__ = lacking.map(([name]) => `Array.prototype.${name}`);
