import type { Message } from '../../storage';
import { unbuilt } from './unbuilt';

/** How far the user's latest call to a host has got. */
export interface OtaChase {
  readonly status: 'idle' | 'called' | 'position-needed' | 'pending-host' | 'worked' | 'refused' | 'lapsed';
  readonly call: Message | null;
  readonly positionRequestedAt: number | null;
  readonly positionWithinMinutes: number | null;
  readonly chasingConfirmedAt: number | null;
  readonly opUrl: string | null;
  readonly qslAt: number | null;
  readonly qslMessage: string | null;
  readonly grid: string | null;
  readonly refusedAt: number | null;
  readonly refusalText: string | null;
  /** A contact on an earlier op of this host. */
  readonly previous: { readonly workedAt: number; readonly opUrl: string | null } | null;
}

export interface ChaseFacts {
  readonly hostCallsign: string;
  readonly now?: number;
  /** When the host's op began: calls from before it belong to another. */
  readonly opStartedAt?: number | null;
}

export const deriveChase: (messages: readonly Message[], facts: ChaseFacts) => OtaChase = unbuilt;
export const describeChase: (chase: OtaChase) => string | null = unbuilt;
