const BASIS = 0x811c9dc5;
const PRIME = 0x01000193;

/** FNV-1a over the text's UTF-16 units: short, and the same on every device. Another start gives a second hash. */
export function fnv1a32(text: string, start: number = BASIS): number {
  let hash = start;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), PRIME);
  return hash >>> 0;
}
