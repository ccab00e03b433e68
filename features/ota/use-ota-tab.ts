/*
 * Puts together the state that the pages of the on-the-air tab share. The bot's messages give the
 * session, the clock may end it, and session and choice give the mode. The mode decides what is
 * asked of the programme's site, whose op page then goes into the user's own op, so the calls
 * depend on this order.
 */
import { useMemo, useState } from 'react';
import { useEngineValue, useStationsWhile } from '../../engine/use-engine';
import { timeOfDay } from '../../foundation/time/timing';
import type { Station } from '../../storage';
import { useNow } from '../../ui';
import type { ServiceManifest } from '../services/manifest';
import { deriveCurrentOtaSession, endOverdue, type OtaSession } from './bot/session';
import { type OtaBot, useOtaBot } from './bot/use-ota-bot';
import { type OwnOp, useOwnOp } from './hosting/use-own-op';
import { type ProgrammeSite, useProgrammeSite } from './site/use-programme-site';
import { type ChosenMode, modeShown, type OtaMode } from './tab-mode';

/** What all pages of the on-the-air tab work with. */
export interface OtaTab {
  readonly bot: OtaBot;
  readonly site: ProgrammeSite;
  readonly mode: OtaMode;
  choose(mode: ChosenMode): void;
  readonly now: number;
  readonly session: OtaSession | null;
  /** The user's own op while it runs, and while its summary is on screen. */
  readonly op: OwnOp | null;
  /** What is heard, a little behind. */
  readonly stations: readonly Station[];
}

/** At its beginning the op waits for a position, and seconds count. */
const OPENING_MS = 300_000;
const OPENING_TICK_MS = 1000;
const TICK_MS = 15_000;

const stationsPause = () => 2000;

export function useOtaTab(manifest: ServiceManifest, inSight: boolean): OtaTab {
  const bot = useOtaBot(manifest);
  const ownCall = useEngineValue(({ identity }) => identity.call);
  const wrapUpDismissed = useEngineValue(({ config }) => config.otaWrapUpDismissed);
  const [chosen, choose] = useState<ChosenMode>('idle');
  const { stations } = useStationsWhile(inSight, stationsPause);
  const told = useMemo(() => deriveCurrentOtaSession(bot.messages, { ownCall }), [bot.messages, ownCall]);
  // Reads the clock itself, because `now` can't be known before its pace is chosen.
  const isOpening = told !== null && timeOfDay() - told.startedAt < OPENING_MS;
  const now = useNow(inSight, isOpening ? OPENING_TICK_MS : TICK_MS);
  // `told` changes only with the messages or the user's call, so an end that comes by time alone
  // is found here, at each tick.
  const session = told && endOverdue(told, now);
  const mode = modeShown(session, chosen, { now, wrapUpDismissed });
  const site = useProgrammeSite({
    inSight,
    listedIn: mode === 'idle' || mode === 'chasing' ? mode : null,
    liveSince: session?.status === 'live' ? session.startedAt : null,
  });
  // In other cases useOwnOp gets null, though it is still called, as hooks must be.
  const isShown = session?.status === 'live' || mode === 'ended';
  const op = useOwnOp({ session: isShown ? session : null, page: site.opPage, now, stations });
  return { bot, site, mode, choose, now, session, op, stations };
}
