import type { AppConfig } from '../../config/app-config';
import type { ComposeIssue, PacketDraft } from '../../features/composer/compose-packet';
import { t } from '../../foundation/language';
import type { Clocks } from '../../foundation/timing';
import type { TransportHub } from '../../links/transport-hub';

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
export type LastRepeats = Readonly<Record<string, number>>;

export interface ComposedPacketsDeps {
  readonly hub: TransportHub;
  readonly config: () => AppConfig;
  readonly tocall: string;
  readonly onRepeats: (repeats: ReadonlyMap<string, RepeatStatus>) => void;
  readonly persist: (lastRepeats: LastRepeats) => void;
  readonly timing: Clocks;
}

/** Sends what the user composed, once or again and again. */
export interface ComposedPacketsRuntime {
  restore(lastRepeats: unknown): void;
  tick(): Promise<void>;
  statuses(): ReadonlyMap<string, RepeatStatus>;
  /** `manual` keeps sends by radio apart. */
  send(packet: PacketDraft, manual: boolean): Promise<ComposedSendResult>;
}

export type ComposedPacketsFeature = (deps: ComposedPacketsDeps) => ComposedPacketsRuntime;

export const noComposedPackets: ComposedPacketsFeature = () => ({
  restore() {},
  async tick() {},
  statuses: () => new Map(),
  send: async () => ({ kind: 'not-sent', reason: t('composer.notSent.nothingConnected') }),
});
