/** Marks that turn the reading direction. With one of them, "photo…gpj.exe" shows as a picture. */
export const TURNS_TEXT = /[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/**
 * One plain file name out of a name that may come from a packet, a letter or a station's own callsign: without folders,
 * control characters, marks that turn it around, and the names that mean a folder.
 */
export function plainFileName(name: string, fallback = 'file.txt'): string {
  const last = name.split(/[/\\]/).at(-1) ?? '';
  const plain = last
    .replace(/[\u0000-\u001f\u007f]/g, '')
    .replace(TURNS_TEXT, '')
    .trim();
  return /^\.*$/.test(plain) ? fallback : plain;
}
