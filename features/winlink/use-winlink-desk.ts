import { useMemo } from 'react';
import { talkAsStation } from '../../config/identities';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { useSnapshot } from '../../seam/use-snapshot';
import type { Message } from '../../storage';
import { useNow } from '../../ui';
import type { BotProps } from '../services/bots/bot-screen';
import type { ServiceManifest } from '../services/manifest';
import { lastSent } from '../services/sent-commands';
import { winlinkAddress } from '../services/winlink-address';
import { awaitingAnswer } from './login/awaiting-answer';
import { useWinlinkCommands, type WinlinkCommands } from './use-winlink-commands';
import { isRunning } from './winlink-job';
import type { WinlinkRun, WinlinkService } from './winlink-service';
import { deriveWinlinkState, type WinlinkState } from './winlink-state';

/** What the parts of the Winlink page share. */
interface WinlinkDesk {
  readonly manifest: ServiceManifest;
  readonly address: string;
  readonly messages: readonly Message[];
  readonly now: number;
  readonly state: WinlinkState;
  readonly service: WinlinkService;
  readonly run: WinlinkRun;
  readonly commands: WinlinkCommands;
  /** A message was begun at Winlink, and nobody is writing it any more. */
  readonly draftOpen: boolean;
  /** Winlink would take anything that is sent now for something else. */
  readonly isClosed: boolean;
  /** The newest command that begins with one of these words. */
  sent(...words: readonly string[]): Message | null;
  /** Its answer may still come. */
  isAwaited(...words: readonly string[]): boolean;
}

export interface DeskProps {
  readonly desk: WinlinkDesk;
}

/** A mail to answer. Without its number in the mailbox's list, the answer is a new mail. */
export interface Reply {
  readonly number: number | null;
  readonly from: string;
  readonly subject: string;
}

export interface MailProps extends DeskProps {
  readonly onReply: (reply: Reply) => void;
}

export function useWinlinkDesk({ manifest, messages: said }: BotProps): WinlinkDesk {
  const { winlink: service } = useStation();
  const run = useSnapshot(service.run);
  const address = useEngineValue(({ registry, config }) => winlinkAddress(registry, config.winlinkAddress));
  const sendTo = address ?? manifest.callsign;
  const callsign = useEngineValue(({ config }) => config.callsign);
  const messages = useMemo(() => talkAsStation({ callsign }, said), [callsign, said]);
  const commands = useWinlinkCommands(manifest, sendTo);
  // In whole seconds, so that typing doesn't have the conversation read again with every letter.
  const now = Math.floor(useNow(true, 15_000) / 1000) * 1000;
  const state = useMemo(() => deriveWinlinkState(messages, now), [messages, now]);
  const isBusy = isRunning(run.job);
  const draftOpen = state.draft !== null && !isBusy;

  const commandsSent = useMemo(() => messages.filter(({ id }) => !state.mailLines.has(id)), [messages, state]);
  const sent: WinlinkDesk['sent'] = (...words) =>
    words
      .flatMap((word) => lastSent(commandsSent, word) ?? [])
      .reduce<Message | null>((newest, one) => (newest && newest.createdAt >= one.createdAt ? newest : one), null);
  return {
    manifest,
    address: sendTo,
    messages,
    now,
    state,
    service,
    run,
    commands,
    draftOpen,
    isClosed: commands.sending !== null || state.login.kind === 'challenged' || draftOpen || isBusy,
    sent,
    isAwaited: (...words) => awaitingAnswer(sent(...words), messages, now),
  };
}
