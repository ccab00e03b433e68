/*
 * Turns the state of a file transfer into what the operator reads: a status line, a hint, the key
 * of a button label, a line for a sent file and a notification. Status lines split by direction,
 * and for outgoing transfers a hold or the row's pause reason refines the bare state. Once a file
 * is done, the stations that confirmed it are named in preference to the target, and a transfer to
 * everyone that nobody confirmed has a text of its own. The functions keep no state, so they can
 * be called in any order.
 */
import { formatCallsign } from '../../core';
import { formatBytes } from '../../foundation/file-kinds';
import type { MessageKey } from '../../i18n/catalog';
import type { Translator } from './airtime';
import type {
  IncomingRadioTransfer,
  OutgoingRadioTransfer,
  RadioTransfer,
  TransferTarget,
} from './pacsat/radio-transfer';
import type { ChannelTransfer, SendOutcome } from './transfers/channel-transfer';
import type { SentRadioFile } from './transfers/radio-files-state';

/** How a transfer stands, in one line. */
export function stateLine(t: Translator, row: ChannelTransfer): string {
  const { transfer } = row;
  return transfer.direction === 'in' ? incomingLine(t, transfer) : outgoingLine(t, transfer, row);
}

/** What the operator can do about it, where that isn't plain. */
export function stateHint(t: Translator, row: ChannelTransfer): string | null {
  const { transfer } = row;
  if (transfer.direction === 'in') return null;
  if (transfer.state === 'paused') return isPausedForTraffic(row) ? t('files.busy') : null;
  // A missing `noAnswer` counts as `offer`, the one case with a hint; `midway` and `unconfirmed`
  // get none.
  if (transfer.state !== 'no-answer' || (transfer.noAnswer ?? 'offer') !== 'offer') return null;
  return transfer.target.kind === 'all'
    ? t('files.state.out.noAnswerHintAll')
    : t('files.state.out.noAnswerHint', { who: formatCallsign(transfer.target.to) });
}

/** The text of the button that takes an incoming transfer again, or resumes an outgoing one. */
export function nextStepKey(transfer: RadioTransfer): MessageKey | null {
  switch (transfer.state) {
    case 'stalled':
      return 'files.retry';
    case 'paused':
      return 'files.resume';
    case 'declined':
      // Only the sender can try again after a refusal; an incoming file that was declined has no
      // next step.
      return transfer.direction === 'out' ? 'files.sendAgain' : null;
    case 'no-answer':
      // A transfer that broke off midway is resumed and an unconfirmed one is checked again. A
      // missing reason falls through to sending again, in line with `stateHint`, which takes it
      // for an unanswered offer.
      if (transfer.noAnswer === 'midway') return 'files.resume';
      return transfer.noAnswer === 'unconfirmed' ? 'files.checkAgain' : 'files.sendAgain';
    default:
      return null;
  }
}

/** What became of a sent file; null while that is open. */
export function sentRecordLine(
  t: Translator,
  { to, outcome, confirmed = [] }: Pick<SentRadioFile, 'to' | 'outcome' | 'confirmed'>,
): string | null {
  const who = to ?? t('files.everyone');
  switch (outcome) {
    case 'done':
      if (to === null && confirmed.length === 0) return t('files.state.out.doneUnconfirmed');
      // An empty `confirmed` joins to an empty string, which is falsy, so the name falls back to
      // `who`. With `to` null that can't happen here, as the line above has already returned.
      return t('files.thread.confirmed', { who: confirmed.join(', ') || who });
    case 'declined':
      return to === null ? t('files.state.out.declinedAll') : t('files.state.out.declined', { who });
    case 'no-answer':
      return to === null ? t('files.state.out.noAnswerAll') : t('files.state.out.noAnswer', { who });
    case 'cancelled':
      return t('files.state.out.canceled');
    case null:
      return null;
  }
}

/** The notification about a file that was being sent. */
export function sendOutcomeNotice(
  t: Translator,
  { transfer }: ChannelTransfer,
  outcome: SendOutcome,
): { readonly title: string; readonly body: string } | null {
  // Beyond this check `transfer` is narrowed to the outgoing type, which the fields read below
  // rely on.
  if (transfer.direction === 'in') return null;
  const { name, target, completed, noAnswer } = transfer;
  const toAll = target.kind === 'all';
  const who = whoOf(t, target);
  switch (outcome) {
    case 'done': {
      // Sent to one station, `done` names that station even when `completed` is empty; sent to
      // everyone, an empty list leaves nobody to name.
      const isUnconfirmed = toAll && completed.length === 0;
      return {
        title: t('notify.fileSent.title'),
        body: isUnconfirmed
          ? t('notify.fileSent.bodyUnconfirmed', { name })
          : t('notify.fileSent.body', { name, who: completed.join(', ') || who }),
      };
    }
    case 'declined':
      return {
        title: t('notify.fileDeclined.title'),
        body: toAll ? t('notify.fileStopped.offerAll', { name }) : t('notify.fileDeclined.body', { name, who }),
      };
    case 'no-answer': {
      const title = t('notify.fileStopped.title');
      if (noAnswer === 'midway') {
        // With 1536 of 3072 bytes confirmed, the text says 1.5 KB of 3.0 KB.
        const sent = { name, done: formatBytes(transfer.confirmedBytes), total: formatBytes(transfer.totalBytes) };
        return {
          title,
          body: toAll ? t('notify.fileStopped.midwayAll', sent) : t('notify.fileStopped.midway', { ...sent, who }),
        };
      }
      // Comes before the choice of key, so that an unconfirmed file and an unanswered offer share
      // one body when sent to everyone.
      if (toAll) return { title, body: t('notify.fileStopped.offerAll', { name }) };
      const key = noAnswer === 'unconfirmed' ? 'notify.fileStopped.unconfirmed' : 'notify.fileStopped.offer';
      return { title, body: t(key, { name, who }) };
    }
    case 'paused-traffic':
      return { title: t('notify.filePaused.title'), body: t('notify.filePaused.traffic', { name }) };
    case 'paused-radio':
      return { title: t('notify.filePaused.title'), body: t('notify.filePaused.radio', { name }) };
  }
}

function outgoingLine(t: Translator, transfer: OutgoingRadioTransfer, row: ChannelTransfer): string {
  const { target, held, completed, noAnswer } = transfer;
  // A hold outranks the state: a transfer that is `offering` but held behind b.txt reads "Queued
  // after b.txt".
  if (held?.why === 'queue') return t('files.state.out.queued', { name: held.name });
  if (held?.why === 'frequency') return t('files.state.out.waitingFrequency', { call: held.call });
  if (held?.why === 'radio') return t('files.state.out.waitingRadio');
  const toAll = target.kind === 'all';
  const who = whoOf(t, target);
  switch (transfer.state) {
    case 'offering':
      return toAll ? t('files.state.out.offeringAll') : t('files.state.out.offering', { who });
    case 'sending':
      return t('files.state.out.sending', { who });
    case 'paused':
      return pausedLine(t, transfer, row);
    case 'done':
      if (toAll && completed.length === 0) return t('files.state.out.doneUnconfirmed');
      return t('files.state.out.done', { who: completed.join(', ') || who });
    case 'declined':
      return toAll ? t('files.state.out.declinedAll') : t('files.state.out.declined', { who });
    case 'no-answer':
      if (noAnswer === 'midway') {
        return toAll ? t('files.state.out.stoppedRespondingAll') : t('files.state.out.stoppedResponding', { who });
      }
      if (toAll) return t('files.state.out.noAnswerAll');
      return t(noAnswer === 'unconfirmed' ? 'files.state.out.unconfirmed' : 'files.state.out.noAnswer', { who });
    case 'cancelled':
      return t('files.state.out.canceled');
  }
}

function pausedLine(t: Translator, { restored }: OutgoingRadioTransfer, row: ChannelTransfer): string {
  // The order matters: a row with `busyWith` set passes `isPausedForTraffic` whatever its reason,
  // so radio and held have to be tested first to be shown. `restored` counts only when the row
  // gives none of these reasons.
  if (row.pausedFor === 'radio') return t('files.state.out.pausedRadio');
  if (row.pausedFor === 'held') return t('files.state.out.pausedHeld');
  if (isPausedForTraffic(row)) return t('files.state.out.pausedTraffic', { calls: (row.busyWith ?? []).join(', ') });
  return t(restored ? 'files.state.out.pausedRestored' : 'files.state.out.paused');
}

function incomingLine(t: Translator, { state, from, restarts }: IncomingRadioTransfer): string {
  switch (state) {
    case 'offered':
      return t('files.state.in.offered');
    case 'receiving':
      // One restart is enough for the text that verification failed and the file is being received
      // again.
      return restarts > 0 ? t('files.state.in.receivingAgain') : t('files.state.in.receiving', { from });
    case 'stalled':
      return t('files.state.in.stalled', { from });
    case 'done':
      return t('files.state.in.done');
    case 'declined':
      return t('files.state.in.declined');
    case 'failed':
      return t('files.state.in.failed');
  }
}

/**
 * Either sign is enough. An empty `busyWith` list counts as well, and `traffic` may come without a
 * list, which is why `pausedLine` falls back to an empty one.
 */
export function isPausedForTraffic({ pausedFor, busyWith }: ChannelTransfer): boolean {
  return pausedFor === 'traffic' || busyWith !== undefined;
}

function whoOf(t: Translator, target: TransferTarget): string {
  return target.kind === 'all' ? t('files.everyone') : formatCallsign(target.to);
}
