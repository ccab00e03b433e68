import type { LinkStatusRow } from '../engine/app-engine';

/** A running link, silent so far. */
export function linkRow(link: Partial<LinkStatusRow>): LinkStatusRow {
  return {
    id: 'ch-1',
    kind: 'kiss-tcp',
    state: 'connected',
    error: null,
    errorCode: null,
    silenceMs: null,
    lineSilenceMs: null,
    isLocalRF: true,
    framesReceived: 0,
    framesSent: 0,
    framesOnOtherPorts: 0,
    otherKissPort: null,
    framesUndecoded: 0,
    bytesReceived: 0,
    bytesNotKiss: 0,
    lastDecodeError: null,
    batteryMv: null,
    batteryAt: null,
    verified: null,
    duplicateLogin: false,
    loginName: null,
    serverName: null,
    canTransmit: true,
    ...link,
  };
}
