/**
 * Splits typed text into host and port and joins them again, accepting only ports from 1 to 65535.
 */
export const DEFAULT_KISS_TCP_PORT = 8001;

/**
 * The brackets stay in the captured host, because the colons inside them would otherwise look like
 * port separators.
 */
const BRACKETED_HOST = /^(\[[^\]]*\])(?::([0-9]{1,5}))?$/;

/** What somebody typed into a host field: "tnc.local:8001", "[fe80::1]:8001", or a host alone. */
export function parseHostPort(text: string): { readonly host: string; readonly port: number | null } {
  const typed = text.trim();
  const bracketed = BRACKETED_HOST.exec(typed);
  if (bracketed) return { host: bracketed[1] ?? '', port: usablePort(bracketed[2] ?? '') };
  const [host = '', port, ...more] = typed.split(':');
  // More than one colon without brackets, as in "fe80::1", means an address and no port, so the
  // whole text stays the host.
  if (port === undefined || more.length > 0 || usablePort(port) === null) return { host: typed, port: null };
  return { host, port: usablePort(port) };
}

export function formatHostPort(host: string, port: number): string {
  return host === '' ? '' : `${host}:${port}`;
}

/**
 * Zero is refused, and leading zeros are accepted: "08001" gives 8001.
 */
function usablePort(digits: string): number | null {
  if (!/^[0-9]{1,5}$/.test(digits)) return null;
  const port = Number(digits);
  return port >= 1 && port <= 65535 ? port : null;
}
