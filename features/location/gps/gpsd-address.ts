/** Where gpsd runs, the program that shares a GPS receiver in the network. */
export interface GpsdAddress {
  /** A name, or an IP address without brackets. */
  readonly host: string;
  readonly port: number;
}

export const GPSD_DEFAULT_PORT = 2947;

/** As the user types it: whatever stands in the address wins over the field for the port. Null if that is no address. */
export function parseGpsdAddress(addressText: string, portText: string): GpsdAddress | null {
  const text = addressText
    .trim()
    .replace(/^[a-z][a-z0-9+.-]*:\/\//i, '')
    .replace(/\/.*$/, '');
  const bracketed = /^\[([^\]]*)\](?::([0-9]{1,5}))?$/.exec(text);
  // Several colons are an IPv6 address, which has no port unless it stands in brackets.
  const [, host = text, ownPort] = bracketed ?? /^([^:]*):([^:]*)$/.exec(text) ?? [];
  const port = ownPort === undefined ? null : readPort(ownPort);
  if (!bracketed && ownPort !== undefined && port === null) return null;
  if (!/^[a-z0-9._:%-]{1,253}$/i.test(host)) return null;
  return { host, port: port ?? readPort(portText.trim()) ?? GPSD_DEFAULT_PORT };
}

/** What stands for the address where other receivers have the name of their port. */
export function gpsdPortId({ host, port }: GpsdAddress): string {
  return `gpsd:${host}:${port}`;
}

/** Null for a port of another kind. */
export function parseGpsdPortId(id: string | null): GpsdAddress | null {
  const [, host, portText = ''] = /^gpsd:(.+):([0-9]{1,5})$/i.exec(id ?? '') ?? [];
  const port = readPort(portText);
  return host === undefined || port === null ? null : { host, port };
}

export function gpsdAddressName({ host, port }: GpsdAddress): string {
  return host.includes(':') ? `[${host}]:${port}` : `${host}:${port}`;
}

function readPort(text: string): number | null {
  const port = /^[0-9]{1,5}$/.test(text) ? Number(text) : 0;
  return port >= 1 && port <= 65_535 ? port : null;
}
