import type { AppConfig } from '../../config/app-config';
import { callsignEquals, type Frame, frameBlocksInternet, parseCallsign, parsePacket } from '../../core';
import { isRecord } from '../../foundation/json';
import { t } from '../../foundation/locale/language';
import { problemText } from '../../foundation/locale/problem-text';
import { ageOf } from '../../foundation/time/stored-time';
import type { Clocks } from '../../foundation/time/timing';
import { transmitRefusal } from '../../links/guarded-hub';
import type { TransportFailure, TransportHub } from '../../links/transport-hub';
import { nameFailures } from '../beacon/beacon-sending';
import type { ComposeIssue } from './compose-packet';
import { composePacket, type PacketDraft } from './compose-packet';
import { dueRepeats, payloadToSend, RF_SEND_GAP_MS, repeatDueAt, type SavedPacket } from './saved-packet';

export type ComposedSendResult =
  | {
      readonly kind: 'sent';
      readonly at: number;
      readonly accepted: readonly string[];
      readonly failed: readonly { readonly transportId: string; readonly error: string }[];
      /** When the next packet may go out by radio; null when this one didn't. */
      readonly rfReadyAt: number | null;
    }
  | { readonly kind: 'wait'; readonly until: number }
  | { readonly kind: 'invalid'; readonly issues: readonly ComposeIssue[] }
  | { readonly kind: 'not-sent'; readonly reason: string };

export interface RepeatStatus {
  readonly lastSentAt: number | null;
  /** 0 means now; null that the packet isn't repeated. */
  readonly nextAt: number | null;
  readonly error: string | null;
}

/** When each saved packet was last repeated, by its id. */
type LastRepeats = Readonly<Record<string, number>>;

interface ComposedPacketsDeps {
  readonly hub: TransportHub;
  readonly config: () => AppConfig;
  readonly tocall: string;
  readonly onRepeats: (repeats: ReadonlyMap<string, RepeatStatus>) => void;
  readonly persist: (lastRepeats: LastRepeats) => void;
  readonly timing: Clocks;
}

/** Sends what the operator composed: by hand, or by itself at the interval of a saved packet. */
export class ComposedPackets {
  private readonly deps: ComposedPacketsDeps;
  /** When each saved packet was last repeated; a new map whenever that changes. */
  private lastSent: ReadonlyMap<string, SentRepeat> = new Map();
  private readonly errors = new Map<string, string>();
  /** What was repeating at the last look, the first of them when the station started. */
  private repeating: ReadonlySet<string>;
  /** By the uptime. */
  private lastRfSendAt = Number.NEGATIVE_INFINITY;
  private ticking = false;

  constructor(deps: ComposedPacketsDeps) {
    this.deps = deps;
    this.repeating = repeatingAmong(deps.config().savedPackets);
  }

  restore(lastRepeats: unknown): void {
    const { timing } = this.deps;
    const stored = Object.entries(isRecord(lastRepeats) ? lastRepeats : {});
    const times = stored.filter((entry): entry is [string, number] => Number.isFinite(entry[1]));
    const sentAgo = (at: number) => ({ at, uptime: timing.uptime() - ageOf(at, timing.now()) });
    this.lastSent = new Map(times.map(([id, at]) => [id, sentAgo(at)]));
    this.emit();
  }

  /** The checks run at every send, against the callsign that the station has by then. */
  async send(packet: PacketDraft, manual: boolean): Promise<ComposedSendResult> {
    const { hub, config, tocall, timing } = this.deps;
    const { path, payload, source, sendVia } = packet;
    const station = config();
    const { frame, issues } = composePacket({ source, path, payload }, { stationCallsign: station.callsign, tocall });
    if (frame === null) return { kind: 'invalid', issues };
    const heldReason = hub.transmitHeld ?? transmitRefusal(station, frame);
    if (heldReason !== null) return { kind: 'not-sent', reason: heldReason };
    if (!manual && station.emergencyActive && tellsWhereStationIs(frame, station)) {
      // Everybody shows a station as its newest report has it, so an ordinary one would take the call for help back.
      return { kind: 'not-sent', reason: t('emergency.active') };
    }

    const at = timing.now();
    const sentAt = timing.uptime();
    const wait = this.lastRfSendAt + RF_SEND_GAP_MS - sentAt;
    if (manual && wait > 0 && hub.hasRfPath(sendVia)) return { kind: 'wait', until: at + wait };

    const { accepted, failed } = await hub.send(frame, 'all', sendVia, { pathAsWritten: true });
    if (accepted.length === 0) {
      return { kind: 'not-sent', reason: this.whyNotSent(failed, sendVia, frameBlocksInternet(frame)) };
    }
    const isByRadio = accepted.some((id) => hub.get(id)?.capabilities.isLocalRF);
    if (manual && isByRadio) this.lastRfSendAt = sentAt;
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
      const uptime = this.deps.timing.uptime();
      const { savedPackets } = this.deps.config();
      this.follow(savedPackets);
      const lastAt = new Map([...this.lastSent].map(([id, sent]) => [id, sent.uptime]));
      for (const packet of dueRepeats(savedPackets, lastAt, uptime)) await this.repeat(packet, uptime);
      if (this.lastSent !== before) {
        this.deps.persist(Object.fromEntries([...this.lastSent].map(([id, { at }]) => [id, at])));
      }
      this.emit();
    } finally {
      this.ticking = false;
    }
  }

  statuses(): ReadonlyMap<string, RepeatStatus> {
    return new Map(this.deps.config().savedPackets.map((packet) => [packet.id, this.statusFor(packet)]));
  }

  private statusFor(packet: SavedPacket): RepeatStatus {
    const lastAt = this.lastSent.get(packet.id)?.at;
    return {
      lastSentAt: lastAt ?? null,
      nextAt: packet.repeat ? repeatDueAt(packet, lastAt) : null,
      error: packet.repeat ? (this.errors.get(packet.id) ?? null) : null,
    };
  }

  private emit(): void {
    this.deps.onRepeats(this.statuses());
  }

  /** A packet that has just been switched on is due at once; one that is gone is forgotten. */
  private follow(packets: readonly SavedPacket[]): void {
    const repeating = repeatingAmong(packets);
    const saved = new Set(packets.map(({ id }) => id));
    const kept = [...this.lastSent].filter(([id]) => saved.has(id) && (!repeating.has(id) || this.repeating.has(id)));
    if (kept.length < this.lastSent.size) this.lastSent = new Map(kept);
    for (const id of this.errors.keys()) if (!repeating.has(id)) this.errors.delete(id);
    this.repeating = repeating;
  }

  private async repeat(packet: SavedPacket, uptime: number): Promise<void> {
    const { id } = packet;
    const payload = payloadToSend(packet, this.deps.timing.now());
    const result = payload === null ? null : await this.send({ ...packet, payload }, false);
    if (result?.kind === 'sent') {
      this.lastSent = new Map([...this.lastSent, [id, { at: result.at, uptime }]]);
      this.errors.delete(id);
    } else {
      this.errors.set(id, result?.kind === 'not-sent' ? result.reason : t('composer.repeat.invalid'));
    }
  }

  private whyNotSent(
    failures: readonly TransportFailure[],
    channels: readonly string[],
    isKeptOffInternet: boolean,
  ): string {
    if (failures.length > 0) return t('composer.notSent.failed', nameFailures(this.deps.hub, failures));
    const blockedReason = this.deps.hub.transmitBlockedReason();
    if (blockedReason !== null) return problemText(blockedReason);
    if (isKeptOffInternet) return t('composer.notSent.offInternet');
    return t(channels.length > 0 ? 'composer.notSent.channelsDown' : 'composer.notSent.nothingConnected');
  }
}

function repeatingAmong(packets: readonly SavedPacket[]): ReadonlySet<string> {
  return new Set(packets.filter(({ repeat }) => repeat).map(({ id }) => id));
}

function tellsWhereStationIs(frame: Frame, { callsign }: AppConfig): boolean {
  const station = parseCallsign(callsign);
  const { position, name } = parsePacket(frame, 0);
  return position !== undefined && name === undefined && station !== null && callsignEquals(frame.source, station);
}

/** The time of day is kept through a restart, the uptime gives the pace. */
interface SentRepeat {
  readonly at: number;
  readonly uptime: number;
}
