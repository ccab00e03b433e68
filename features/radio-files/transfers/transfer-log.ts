/*
 * Turns a transfer's state, or the reason it has to wait, into an English sentence for the log.
 * stateLogLine splits by direction, and each direction has its own switch, because sent and
 * received files pass through different states. Names, stations and lists come straight from the
 * arguments, so nothing here keeps state or writes to a log itself. Where a state has nothing to
 * say, as with an outgoing offer or a finished incoming file, the result is null and the caller
 * has to cope with that.
 */
import { formatCallsign } from '../../../core';
import type {
  HoldReason,
  IncomingRadioTransfer,
  NoAnswerReason,
  OutgoingRadioTransfer,
  RadioTransfer,
  TransferTarget,
} from '../pacsat/radio-transfer';

// What the log says of the transfers, in English like all of it.

/** The line for a transfer that has come into another state; null where that says nothing. */
export function stateLogLine(transfer: RadioTransfer): string | null {
  return transfer.direction === 'in' ? incomingLine(transfer) : outgoingLine(transfer);
}

/**
 * Null for `held` means that nothing holds the file back: `held?.why` is then undefined, which
 * lands in the last case.
 */
export function holdLogLine(name: string, held: HoldReason | null): string {
  switch (held?.why) {
    case 'queue':
      return `${name} waits until ${held.name} has finished: one file at a time`;
    case 'frequency':
      return `${name} waits: ${held.call} is sending a file on the frequency`;
    case 'radio':
      return `${name} waits: the radio takes nothing now`;
    case undefined:
      return `${name}: its turn now`;
  }
}

export function targetInLog(target: TransferTarget): string {
  return target.kind === 'all' ? 'everyone' : formatCallsign(target.to);
}

/**
 * Keyed by the whole reason type, so a new reason doesn't compile until it has words here.
 */
const WHY_STOPPED: Readonly<Record<NoAnswerReason, string>> = {
  offer: 'the offer was not answered',
  midway: 'three check-ins in a row, each asked three times, went unanswered',
  unconfirmed: 'every byte went out, but nothing confirmed it',
};

function outgoingLine({ state, name, target, accepted, completed, noAnswer }: OutgoingRadioTransfer): string | null {
  const who = targetInLog(target);
  switch (state) {
    case 'offering':
      return null;
    case 'sending':
      // An empty list joins to '', which is falsy, so the line then ends in "accepted by nobody
      // yet".
      return `sending ${name} to ${who}: accepted by ${accepted.join(', ') || 'nobody yet'}`;
    case 'paused':
      return `paused ${name}`;
    case 'done':
      return `sent ${name} to ${who}: ${completed.join(', ') || 'nobody'} confirmed it`;
    case 'declined':
      return `${who} said no to ${name}`;
    case 'no-answer':
      // A transfer that carries no reason is logged as an unanswered offer.
      return `${name}: no answer from ${who}, stopped: ${WHY_STOPPED[noAnswer ?? 'offer']}`;
    case 'cancelled':
      return `canceled ${name}`;
  }
}

function incomingLine({ state, name, from, size, toAll, resumed, problem }: IncomingRadioTransfer): string | null {
  switch (state) {
    case 'offered':
      return `${from} offers ${name} (${size} bytes)${toAll ? ', to everyone' : ''}`;
    case 'receiving':
      return resumed
        ? `picking up ${name} from ${from} where an earlier copy stopped`
        : `receiving ${name} from ${from}`;
    case 'stalled':
      return `${name} from ${from}: nothing heard for 3 minutes, kept what arrived`;
    case 'done':
      return null;
    case 'declined':
      return `said no to ${name} from ${from}`;
    case 'failed':
      return `${name} from ${from} failed its check: ${problem ?? 'unknown'}`;
  }
}
