/*
 * Turns typed or stored channel settings into values within range, and works out which KISS port a
 * silent channel should listen on. Stored numbers are rounded and clamped, with a default for
 * whatever is no finite number, while typed ports out of range come back as null so that the
 * caller can tell. The hint builds on the same normalized ports, and compares a channel with its
 * siblings by them. Nothing here keeps state.
 */
import { t } from '../foundation/language';
import { isFiniteNumber } from '../foundation/stored-values';
import type { Channel } from './channel';

// Transmit delays are in units of 10 ms, as a TNC takes them.
export const MIN_TX_DELAY = 10;
export const MAX_TX_DELAY = 100;
export const TNC_TX_DELAY = 30;
export const AUDIO_TX_DELAY = 50;
export const DEFAULT_TX_DELAY = 50;
export const TX_DELAY_CHOICES = [20, 30, 50, 70, 100] as const;

export const DEFAULT_KISS_TCP_PORT = 8001;

export const DEFAULT_KISS_PORT = 0;
export const MAX_KISS_PORT = 15;

/**
 * For example, 7 becomes 10, 250 becomes 100 and 34.5 becomes 35.
 */
export function normalizeTxDelay(value: unknown): number {
  return isFiniteNumber(value) ? clampedInteger(value, MIN_TX_DELAY, MAX_TX_DELAY) : DEFAULT_TX_DELAY;
}

/**
 * Shows the normalized value, so a stored 7 reads as 100 ms.
 */
export function describeTxDelay(value: unknown): string {
  return t('channel.txDelay.value', { ms: normalizeTxDelay(value) * 10 });
}

/**
 * The first group keeps the brackets as part of the host; the second is missing when no port
 * follows.
 */
const BRACKETED_HOST = /^(\[[^\]]*\])(?::([0-9]{1,5}))?$/;

/** What somebody typed into a host field: "tnc.local:8001", "[fe80::1]:8001", or a host alone. */
export function parseHostPort(text: string): { readonly host: string; readonly port: number | null } {
  const typed = text.trim();
  const bracketed = BRACKETED_HOST.exec(typed);
  if (bracketed) return { host: bracketed[1] ?? '', port: usablePort(bracketed[2] ?? '') };
  // "fe80::1" splits into "fe80", "" and "1". The third part shows that the colons belong to an
  // address, so the whole text stays the host.
  const [host = '', port, ...more] = typed.split(':');
  if (port === undefined || more.length > 0 || usablePort(port) === null) return { host: typed, port: null };
  return { host, port: usablePort(port) };
}

export function formatHostPort(host: string, port: number): string {
  // Without a host there is nothing to show, not even the port.
  return host === '' ? '' : `${host}:${port}`;
}

export function normalizeKissPort(value: unknown): number {
  // A stored 16 becomes 15 here, whereas the same number typed is turned down by
  // `parseKissPortInput`.
  return isFiniteNumber(value) ? clampedInteger(value, 0, MAX_KISS_PORT) : DEFAULT_KISS_PORT;
}

/** The KISS port that was typed, or null for a text that names none. */
export function parseKissPortInput(text: string): number | null {
  const typed = text.trim();
  if (typed === '') return DEFAULT_KISS_PORT;
  // Checked before the conversion, because `Number` would also take "-1" or "1.5".
  if (!/^[0-9]{1,2}$/.test(typed)) return null;
  return Number(typed) <= MAX_KISS_PORT ? Number(typed) : null;
}

/**
 * There is no default case, so under strict checks a new channel type fails to compile until it is
 * decided here.
 */
export function carriesKissPort(channel: Pick<Channel, 'type' | 'bleMode' | 'tcpProtocol'>): boolean {
  switch (channel.type) {
    case 'bluetooth':
    case 'usb':
      return true;
    case 'ble':
      // Every mode but "text" counts, also one that leaves the choice to the device.
      return channel.bleMode !== 'text';
    case 'network':
      return channel.tcpProtocol === 'kiss';
    case 'aprs-is':
    case 'audio':
      return false;
  }
}

export function kissPortFor(channel: Pick<Channel, 'kissPort'>): number {
  return normalizeKissPort(channel.kissPort);
}

/** What a running link has heard, by KISS port. */
export interface KissPortTraffic {
  readonly framesReceived: number;
  readonly framesOnOtherPorts: number;
  readonly otherKissPort: number | null;
}

/** The port that the TNC really talks on, when this channel hears nothing because it listens on another one. */
export function kissPortHint(channel: Channel, heard: KissPortTraffic, channels: readonly Channel[]): number | null {
  const { otherKissPort } = heard;
  if (!carriesKissPort(channel)) return null;
  // One frame on its own port proves that the channel listens in the right place; with no frames
  // on other ports there is nothing to point to.
  if (heard.framesReceived > 0 || heard.framesOnOtherPorts === 0) return null;
  if (otherKissPort === null || otherKissPort === kissPortFor(channel)) return null;
  // Frames on the other port are no sign of a wrong setting when an enabled channel on the same
  // TNC already takes them.
  const heardBySibling = channels.some(
    (other) =>
      other.id !== channel.id &&
      other.enabled &&
      carriesKissPort(other) &&
      kissPortFor(other) === otherKissPort &&
      isSameNetworkTnc(channel, other),
  );
  return heardBySibling ? null : otherKissPort;
}

/**
 * Only network channels can share a TNC here; with any other type on either side the answer is
 * false.
 */
function isSameNetworkTnc(one: Channel, other: Channel): boolean {
  return (
    one.type === 'network' &&
    other.type === 'network' &&
    one.tcpPort === other.tcpPort &&
    one.tcpHost.trim().toLowerCase() === other.tcpHost.trim().toLowerCase()
  );
}

function usablePort(digits: string): number | null {
  // `Number` reads "" as 0 and "1e3" as 1000, so anything but one to five digits is turned away
  // first. The range then rules out 0 and 99999.
  if (!/^[0-9]{1,5}$/.test(digits)) return null;
  const port = Number(digits);
  return port >= 1 && port <= 65535 ? port : null;
}

function clampedInteger(value: number, lowest: number, highest: number): number {
  // Rounds before it clamps, so the result stays within bounds that are whole numbers themselves.
  return Math.min(highest, Math.max(lowest, Math.round(value)));
}
