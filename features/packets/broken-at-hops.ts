/** Lets a line that is too long break after a hop, where it would otherwise break at the hyphen of a callsign. */
export function brokenAtHops(line: string): string {
  const payloadAt = line.indexOf(':') + 1;
  const header = line.slice(0, payloadAt).replaceAll('-', '-\u2060').replace(/[,:]/g, '$&\u200b');
  return header + line.slice(payloadAt);
}
