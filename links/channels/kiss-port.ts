/*
 * Keeps KISS port numbers within 0 to 15 and works out when a silent channel listens on the wrong
 * one. Stored values are brought into range, whereas typed text outside it is refused with null.
 * The hint combines the traffic a link has heard with the channel list, so that it does not
 * suggest a port another enabled channel already serves.
 */
import { integerWithin } from '../../foundation/state/stored-values';
import type { Channel } from './channel';

/**
 * channel.ts imports this value, so this module takes only the type from there; a value import
 * would close a circle at run time.
 */
export const DEFAULT_KISS_PORT = 0;
const MAX_KISS_PORT = 15;

export function normalizeKissPort(value: unknown): number {
  return integerWithin(value, 0, MAX_KISS_PORT, DEFAULT_KISS_PORT);
}

/** The KISS port that was typed, or null for a text that names none. */
export function parseKissPortInput(text: string): number | null {
  const typed = text.trim();
  if (typed === '') return DEFAULT_KISS_PORT;
  // Two digits at most, so "07" gives 7 and "100" is refused before the range check.
  if (!/^[0-9]{1,2}$/.test(typed)) return null;
  return Number(typed) <= MAX_KISS_PORT ? Number(typed) : null;
}

export function carriesKissPort(channel: Pick<Channel, 'type' | 'bleMode' | 'tcpProtocol'>): boolean {
  switch (channel.type) {
    case 'bluetooth':
    case 'usb':
      return true;
    case 'ble':
      // 'auto' counts as carrying a port, since it may turn out to be KISS.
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
interface KissPortTraffic {
  readonly framesReceived: number;
  readonly framesOnOtherPorts: number;
  readonly otherKissPort: number | null;
}

/** The port that the TNC really talks on, when this channel hears nothing because it listens on another one. */
export function kissPortHint(channel: Channel, heard: KissPortTraffic, channels: readonly Channel[]): number | null {
  const { otherKissPort } = heard;
  if (!carriesKissPort(channel)) return null;
  // One frame on the channel's own port is enough to show that the setting works.
  if (heard.framesReceived > 0 || heard.framesOnOtherPorts === 0) return null;
  if (otherKissPort === null || otherKissPort === kissPortFor(channel)) return null;
  // Frames on that port are expected when another enabled channel to the same TNC takes them.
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
 * Host names ignore case, and the text may carry spaces from typing, so both are evened out before
 * comparing.
 */
function isSameNetworkTnc(one: Channel, other: Channel): boolean {
  return (
    one.type === 'network' &&
    other.type === 'network' &&
    one.tcpPort === other.tcpPort &&
    one.tcpHost.trim().toLowerCase() === other.tcpHost.trim().toLowerCase()
  );
}
