import { type Frame, formatCallsign, isPlaceholderCallsign, parseCallsign, placeholderBaseCall } from '../core';
import { t } from '../foundation/locale/language';
import type { Transport } from './transport';
import {
  type SendOptions,
  type SendOutcome,
  type SendTarget,
  TransportHub,
  type TransportHubOptions,
} from './transport-hub';

/** What is wrong with a callsign that must not go on the air. */
export type TransmitCallsignBlock =
  | { readonly kind: 'unusable' }
  /** With the call itself, "N0CALL" of "N0CALL-7". */
  | { readonly kind: 'placeholder'; readonly call: string };

export function transmitCallsignBlock(callsign: string): TransmitCallsignBlock | null {
  if (parseCallsign(callsign) === null) return { kind: 'unusable' };
  return isPlaceholderCallsign(callsign) ? { kind: 'placeholder', call: placeholderBaseCall(callsign) } : null;
}

/** Why the station may not transmit, or not this frame, in the user's language; null when it may. */
export function transmitRefusal(config: { readonly callsign: string }, frame?: Frame): string | null {
  const block = transmitCallsignBlock(config.callsign);
  if (block?.kind === 'unusable') return t('engine.txRefused.noCallsign');
  if (block) return t('engine.txRefused.placeholder', { call: block.call });
  const source = frame ? formatCallsign(frame.source) : '';
  return isPlaceholderCallsign(source)
    ? t('engine.txRefused.placeholder', { call: placeholderBaseCall(source) })
    : null;
}

/** A hub that transmits nothing while the station has no callsign of its own, whichever way a frame takes. */
export class GuardedHub extends TransportHub {
  /** Asked every time, so that a new callsign counts at once. */
  private readonly refusalFor: (frame?: Frame) => string | null;

  constructor(refusalFor: (frame?: Frame) => string | null, options?: TransportHubOptions) {
    super(options);
    this.refusalFor = refusalFor;
  }

  /** Connected mode and the gateways send on their links directly, so the links are guarded as well. */
  override add(transport: Transport): void {
    super.add(transport);
    transport.guardTransmit?.(() => this.refusalFor());
  }

  override get transmitHeld(): string | null {
    return this.refusalFor() ?? super.transmitHeld;
  }

  override transmitBlockedReason(): string | null {
    return this.refusalFor() ?? super.transmitBlockedReason();
  }

  override canTransmit(): boolean {
    return this.refusalFor() === null && super.canTransmit();
  }

  override async send(
    frame: Frame,
    target: SendTarget = 'all',
    allowedIds?: readonly string[],
    options: SendOptions = {},
  ): Promise<SendOutcome> {
    const refusal = this.refusalFor(frame);
    if (refusal === null) return super.send(frame, target, allowedIds, options);
    const error = new Error(refusal);
    const ready = this.list().filter((link) => link.capabilities.canTransmit && link.state === 'connected');
    const outcome = { accepted: [], failed: ready.map(({ id }) => ({ transportId: id, error })) };
    options.onSettled?.(outcome);
    return outcome;
  }
}
