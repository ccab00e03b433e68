import { frameBlocksInternet } from '../../core';
import type {
  ComposedPacketsDeps,
  ComposedPacketsRuntime,
  ComposedSendResult,
  LastRepeats,
  RepeatStatus,
} from '../../engine/features/composed-packets';
import { isRecord } from '../../foundation/json';
import { t } from '../../foundation/language';
import { transmitRefusal } from '../../links/guarded-hub';
import type { TransportFailure } from '../../links/transport-hub';
import { nameFailures } from '../beacon/beacon-sending';
import { composePacket, type PacketDraft } from './compose-packet';
import { dueRepeats, payloadToSend, RF_SEND_GAP_MS, repeatDueAt, type SavedPacket } from './saved-packet';

/** Sends what the operator composed: by hand, or by itself at the interval of a saved packet. */
export class ComposedPackets implements ComposedPacketsRuntime {
  private readonly deps: ComposedPacketsDeps;
  /** When each saved packet was last repeated; a new map whenever that changes. */
  private lastSent: ReadonlyMap<string, number> = new Map();
  private readonly errors = new Map<string, string>();
  /** What was repeating at the last look. Without one, the times from before the start count. */
  private repeating: ReadonlySet<string> | null = null;
  private lastRfSendAt: number | null = null;
  private ticking = false;

  constructor(deps: ComposedPacketsDeps) {
    this.deps = deps;
  }

  restore(lastRepeats: unknown): void {
    const stored = Object.entries(isRecord(lastRepeats) ? lastRepeats : {});
    this.lastSent = new Map(stored.filter((entry): entry is [string, number] => Number.isFinite(entry[1])));
    this.emit();
  }

  /** The checks run at every send, against the callsign that the station has by then. */
  async send(packet: PacketDraft, manual: boolean): Promise<ComposedSendResult> {
    const { hub, config, tocall } = this.deps;
    const { path, payload, source, sendVia } = packet;
    const station = config();
    const { frame, issues } = composePacket({ source, path, payload }, { stationCallsign: station.callsign, tocall });
    if (frame === null) return { kind: 'invalid', issues };
    const heldReason = hub.transmitHeld ?? transmitRefusal(station, frame);
    if (heldReason !== null) return { kind: 'not-sent', reason: heldReason };

    const at = this.now();
    const until = manual ? this.rfReadyAt(at) : null;
    if (until !== null && hub.hasRfPath(sendVia)) return { kind: 'wait', until };

    const { accepted, failed } = await hub.send(frame, 'all', sendVia, { pathAsWritten: true });
    if (accepted.length === 0) {
      return { kind: 'not-sent', reason: this.whyNotSent(failed, sendVia, frameBlocksInternet(frame)) };
    }
    const isByRadio = accepted.some((id) => hub.get(id)?.capabilities.isLocalRF);
    if (manual && isByRadio) this.lastRfSendAt = at;
    return {
      kind: 'sent',
      at,
      accepted,
      failed: failed.map(({ transportId, error }) => ({ transportId, error: error.message })),
      rfReadyAt: manual && isByRadio ? at + RF_SEND_GAP_MS : null,
    };
  }

  /** Sends every repeat that is due. One that fails stays due, and is tried again at the next call. */
  async tick(): Promise<void> {
    if (this.ticking) return;
    this.ticking = true;
    try {
      const before = this.lastSent;
      const now = this.now();
      const { savedPackets } = this.deps.config();
      this.follow(savedPackets, now);
      for (const packet of dueRepeats(savedPackets, this.lastSent, now)) await this.repeat(packet, now);
      if (this.lastSent !== before) this.deps.persist(Object.fromEntries(this.lastSent) as LastRepeats);
      this.emit();
    } finally {
      this.ticking = false;
    }
  }

  statuses(): ReadonlyMap<string, RepeatStatus> {
    return new Map(this.deps.config().savedPackets.map((packet) => [packet.id, this.statusFor(packet)]));
  }

  private statusFor(packet: SavedPacket): RepeatStatus {
    const lastAt = this.lastSent.get(packet.id);
    return {
      lastSentAt: lastAt ?? null,
      nextAt: packet.repeat ? repeatDueAt(packet, lastAt) : null,
      error: packet.repeat ? (this.errors.get(packet.id) ?? null) : null,
    };
  }

  private emit(): void {
    this.deps.onRepeats(this.statuses());
  }

  /**
   * A packet that has just been switched on is due at once; one that is gone is forgotten. So is a time that is still to
   * come: the clock was set back, and the packet would stay silent until it has caught up.
   */
  private follow(packets: readonly SavedPacket[], now: number): void {
    const repeating = new Set(packets.filter(({ repeat }) => repeat).map(({ id }) => id));
    const saved = new Set(packets.map(({ id }) => id));
    const wasOn = this.repeating ?? repeating;
    const isKept = ([id, at]: [string, number]) => saved.has(id) && (!repeating.has(id) || wasOn.has(id)) && at <= now;
    const kept = [...this.lastSent].filter(isKept);
    if (kept.length < this.lastSent.size) this.lastSent = new Map(kept);
    for (const id of this.errors.keys()) if (!repeating.has(id)) this.errors.delete(id);
    this.repeating = repeating;
  }

  private async repeat(packet: SavedPacket, now: number): Promise<void> {
    const { id } = packet;
    const payload = payloadToSend(packet, now);
    const result = payload === null ? null : await this.send({ ...packet, payload }, false);
    if (result?.kind === 'sent') {
      this.lastSent = new Map([...this.lastSent, [id, result.at]]);
      this.errors.delete(id);
    } else {
      this.errors.set(id, result?.kind === 'not-sent' ? result.reason : t('composer.repeat.invalid'));
    }
  }

  /** When the next packet may go out by radio, if that isn't yet. */
  private rfReadyAt(now: number): number | null {
    const last = this.lastRfSendAt;
    return last !== null && Math.abs(now - last) < RF_SEND_GAP_MS ? last + RF_SEND_GAP_MS : null;
  }

  private whyNotSent(
    failures: readonly TransportFailure[],
    channels: readonly string[],
    isKeptOffInternet: boolean,
  ): string {
    if (failures.length > 0) return t('composer.notSent.failed', nameFailures(failures));
    const blockedReason = this.deps.hub.transmitBlockedReason();
    if (blockedReason !== null) return blockedReason;
    if (isKeptOffInternet) return t('composer.notSent.offInternet');
    return t(channels.length > 0 ? 'composer.notSent.channelsDown' : 'composer.notSent.nothingConnected');
  }

  private now(): number {
    return this.deps.now?.() ?? Date.now();
  }
}
