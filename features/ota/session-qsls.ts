import type { Message } from '../../storage';
import { phrase } from './bot-replies';
import { sameStation } from './calls';
import type { OtaContact } from './session';
import { byTime, isCommand, isInbound, lastOnAirAt } from './thread-lines';

// Which QSL answers which call. The bot names neither: calls, QSLs and refusals are told apart by callsigns and times.

/** A call to the op as the bot passed it on. */
export type ChaserCall = Pick<OtaContact, 'id' | 'callsign' | 'message' | 'grid' | 'at'>;

/** A refusal that comes so long after the acknowledgement answers a copy of a QSL that the bot has logged. */
const QSL_REPEAT_GAP_MS = 8000;

export const QSL_REFUSED = phrase(
  [
    'must transmit via RF to confirm',
    'QSL needs an op on the air',
    'your op is run by \\S+?\\.?\\s*send QSL',
    'no chase from \\S+ to confirm',
    'QSL needs a callsign',
  ].join('|'),
);
const NO_CHASE = phrase('no chase from ([A-Z0-9-]+) to confirm');

/** A call with the QSL command that was meant for it. */
interface AnsweredCall {
  readonly call: ChaserCall;
  readonly next: ChaserCall | null;
  readonly qsl: Message | null;
}

export function answerCalls(
  messages: readonly Message[],
  calls: readonly ChaserCall[],
  endedAt: number | null,
): readonly OtaContact[] {
  const commands = messages
    .filter((message) => isCommand(message, 'QSL') && (endedAt === null || message.createdAt <= endedAt))
    .toSorted(byTime);
  const answered = calls.map((call, index): AnsweredCall => {
    const next = nextCall(calls, index);
    const qsl = commands.findLast(
      (command) =>
        command.createdAt >= call.at &&
        command.createdAt < (next?.at ?? Infinity) &&
        qslTarget(command) === call.callsign,
    );
    return { call, next, qsl: qsl ?? null };
  });
  const refusals = matchQslRefusals(messages, answered);
  return answered.map((one) => contactOf(one, one.qsl ? refusals.get(one.qsl.id) : undefined));
}

function contactOf({ call, next, qsl }: AnsweredCall, refusal: Message | undefined): OtaContact {
  const qslRepeat =
    refusal !== undefined &&
    NO_CHASE.test(refusal.text) &&
    qsl?.state === 'acked' &&
    qsl.resolvedAt !== null &&
    refusal.createdAt > qsl.resolvedAt + QSL_REPEAT_GAP_MS;
  const isRefused = refusal !== undefined && !qslRepeat;
  const isOpen = qsl === null || isRefused || qsl.state === 'failed' || qsl.state === 'rejected';
  return {
    ...call,
    qsl,
    qslMessage: qsl && (afterCommand(qsl).slice(qslTarget(qsl).length).trim() || null),
    qslRefusal: isRefused ? refusal.text.trim() : null,
    qslRefusalId: refusal?.id ?? null,
    qslRefusalAt: refusal?.createdAt ?? null,
    qslRepeat,
    supersededBy: (isOpen && next?.id) || null,
    supersededAt: isOpen && next ? next.at : null,
  };
}

/** The same station's next call. */
function nextCall(calls: readonly ChaserCall[], index: number): ChaserCall | null {
  const { at, callsign } = calls[index]!;
  const later = calls.filter(
    (other, place) => other.callsign === callsign && (other.at > at || (other.at === at && place > index)),
  );
  return later.toSorted((a, b) => a.at - b.at)[0] ?? null;
}

function afterCommand({ text }: Message): string {
  return text.trim().slice('QSL'.length).trim();
}

/** Whom a QSL command is for. */
function qslTarget(command: Message): string {
  return afterCommand(command).split(/\s+/, 1)[0]!.toUpperCase();
}

/** The bot's refusal of each QSL, by the QSL's id. A refusal belongs to one QSL and a QSL has one refusal. */
function matchQslRefusals(
  messages: readonly Message[],
  answered: readonly AnsweredCall[],
): ReadonlyMap<string, Message> {
  const byQsl = new Map(answered.flatMap(({ call, qsl }) => (qsl ? [[qsl.id, { call, qsl }] as const] : [])));
  const candidates = [...byQsl.values()].sort((a, b) => lastOnAirAt(b.qsl) - lastOnAirAt(a.qsl));
  const matched = new Map<string, Message>();
  for (const refusal of messages
    .filter((message) => isInbound(message) && QSL_REFUSED.test(message.text))
    .sort(byTime)) {
    const { createdAt: at, text } = refusal;
    const named = NO_CHASE.exec(text)?.[1];
    const open = candidates.filter(
      ({ call, qsl }) => !matched.has(qsl.id) && (named === undefined || sameStation(call.callsign, named)),
    );
    const refused =
      open.find(({ qsl }) => lastOnAirAt(qsl) <= at) ??
      // The QSL went out once more after it had been refused.
      (named === undefined ? undefined : open.find(({ call }) => call.at <= at));
    if (refused) matched.set(refused.qsl.id, refusal);
  }
  return matched;
}
