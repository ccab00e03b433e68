import { AprsIsTransport, loginVerified } from '../../links/aprs-is/aprs-is-transport';
import { KissTransport } from '../../links/kiss-transport';
import type { Transport } from '../../links/transport';
import type { LinkStatusRow } from '../app-engine';

/** What a kind of link doesn't have. */
export const NOTHING_COUNTED = {
  silenceMs: null,
  lineSilenceMs: null,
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
  callsignTaken: false,
  loginName: null,
  serverName: null,
} as const;

export function linkStatusRow(transport: Transport): LinkStatusRow {
  const { id, kind, state, lastError, capabilities } = transport;
  return {
    ...NOTHING_COUNTED,
    id,
    kind,
    state,
    error: lastError?.message ?? null,
    errorCode: codeOf(lastError),
    isLocalRF: capabilities.isLocalRF,
    canTransmit: capabilities.canTransmit,
    ...(transport instanceof KissTransport && kissCounts(transport)),
    ...(transport instanceof AprsIsTransport && aprsIsCounts(transport)),
  };
}

function kissCounts(transport: KissTransport): Partial<LinkStatusRow> {
  return {
    silenceMs: transport.silenceMs(),
    framesReceived: transport.framesReceived,
    framesSent: transport.framesSent,
    framesOnOtherPorts: transport.framesOnOtherPorts,
    otherKissPort: transport.busiestOtherPort(),
    framesUndecoded: transport.framesUndecoded,
    bytesReceived: transport.bytesReceived,
    bytesNotKiss: transport.bytesNotKiss,
    lastDecodeError: transport.decodeFailures.at(-1) ?? null,
    batteryMv: transport.batteryMv,
    batteryAt: transport.batteryAt,
  };
}

function aprsIsCounts(transport: AprsIsTransport): Partial<LinkStatusRow> {
  return {
    silenceMs: transport.silenceMs(),
    lineSilenceMs: transport.linkSilenceMs(),
    framesReceived: transport.framesReceived,
    framesSent: transport.framesSent,
    verified: loginVerified(transport.loginState),
    duplicateLogin: transport.duplicateLoginSuspected,
    callsignTaken: transport.isCallsignTaken,
    loginName: transport.loginName(),
    serverName: transport.serverName,
  };
}

function codeOf(error: Error | null): string | null {
  return error && 'code' in error && typeof error.code === 'string' ? error.code : null;
}
