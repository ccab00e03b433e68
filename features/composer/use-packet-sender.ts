/*
 * Sends the packet on the page and keeps track of the outcome. A send passes the checks, asks
 * about a wide path, saves the page and then hands a draft to the engine. The answer sets the
 * result, the waiting time or both, and a clock turns that time into seconds for the countdown.
 */
import { useState } from 'react';
import { APP_TOCALL } from '../../config/app-tocall';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackComposer } from '../../foundation/reports/analytics';
import { timeOfDay } from '../../foundation/time/timing';
import { hapticSuccess, hapticWarning, useNow } from '../../ui';
import { composePacket, WIDE_PATH_HOPS } from './compose-packet';
import type { ComposedSendResult } from './composed-packets';
import { confirmWidePath } from './confirm-wide-path';
import { draftOf } from './packet-edit';
import type { PacketChecks, PacketPage } from './use-packet-edit';

/** What became of the last packet that went out, or was refused. */
export type LastResult =
  | (Extract<ComposedSendResult, { kind: 'sent' }> & { readonly line: string })
  | Extract<ComposedSendResult, { kind: 'not-sent' }>;

export interface PacketSender {
  readonly sending: boolean;
  /** Until the next packet may go out by radio. */
  readonly secondsToWait: number;
  readonly result: LastResult | null;
  readonly send: () => void;
}

/** Sends the packet as it stands on its page. */
export function usePacketSender({ edit, saveNow }: PacketPage, checks: PacketChecks): PacketSender {
  const t = useT();
  const stationCallsign = useEngineValue(({ config }) => config.callsign);
  const sendComposedPacket = useEngineValue((engine) => engine.sendComposedPacket);
  const [sending, setSending] = useState(false);
  const [result, setResult] = useState<LastResult | null>(null);
  const [waitUntil, setWaitUntil] = useState(0);
  // The second-by-second clock is asked for only while a wait lies ahead.
  const now = useNow(waitUntil > timeOfDay(), 1000);

  async function send() {
    if (!canSend(checks) || sending) return;
    const { hops, decoded } = checks;
    // Declining ends here, before anything is saved or sent.
    if (hops >= WIDE_PATH_HOPS && !(await confirmWidePath(hops, 'composer.wideConfirm.send', t))) return;
    saveNow();
    setSending(true);
    try {
      const draft = draftOf(edit, timeOfDay());
      const outcome = await sendComposedPacket(draft);
      if (outcome.kind === 'sent') {
        hapticSuccess();
        trackComposer('sent', decoded?.type ?? 'unknown');
        // Without a time from the engine the wait is 0, which is long past, so no countdown shows.
        setWaitUntil(outcome.rfReadyAt ?? 0);
        // Composed from the same draft that was sent, so later typing can't alter the line that is
        // shown.
        const { line } = composePacket(draft, { stationCallsign, tocall: APP_TOCALL });
        setResult({ ...outcome, line: line ?? '' });
      } else if (outcome.kind === 'wait') {
        // Nothing went out, so the previous result stays and only the countdown is renewed.
        setWaitUntil(outcome.until);
      } else if (outcome.kind === 'not-sent') {
        hapticWarning();
        trackComposer('not_sent');
        setResult(outcome);
      }
    } finally {
      // Runs after a thrown error as well; otherwise the page would stay in its sending state.
      setSending(false);
    }
  }

  // The wait is rounded up, so 1500 ms left show as 2 seconds, and it doesn't fall below 0.
  return {
    sending,
    secondsToWait: Math.max(0, Math.ceil((waitUntil - now) / 1000)),
    result,
    send: () => detached('composer.send', send()),
  };
}

/**
 * Both are needed: a frame may exist although the form still reports a problem.
 */
export function canSend({ frame, problems }: PacketChecks): boolean {
  return frame !== null && problems.length === 0;
}
