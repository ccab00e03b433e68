/** The TCP port at the head of a typed text, or null for a text that names none. */
export function readPort(text: string): number | null {
  const port = Number.parseInt(text, 10);
  return port >= 1 && port <= 65_535 ? port : null;
}
