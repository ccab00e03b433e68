const encode = globalThis.encodeURIComponent;

/**
 * The router writes the names in its addresses one UTF-16 unit at a time, and a letter like "😀" has two, each of which
 * `encodeURIComponent` refuses: the page of an object named so failed. Left as they are, the halves meet again in the
 * address, and the browser encodes them.
 */
export function allowEveryLetterInAddresses(): void {
  globalThis.encodeURIComponent = (text) => (/^[\ud800-\udfff]$/.test(String(text)) ? String(text) : encode(text));
}
