import type { Message } from '../../../storage';
import { sameStation } from './calls';
import type { OtaContact } from './session';
import { byTime, lastOnAirAt, lineOf, linesOf } from './thread-lines';

// Which QSL answers which call. The bot names neither: calls, QSLs and refusals are told apart by callsigns and times.

/** A call to the op as the bot passed it on. */
export type ChaserCall = Pick<OtaContact, 'id' | 'callsign' | 'message' | 'grid' | 'at'>;

/** A refusal that comes so long after the acknowledgement answers a copy of a QSL that the bot has logged. */
const QSL_REPEAT_GAP_MS = 8000;

/** A call with the QSL command that was meant for it. */
interface AnsweredCall {
  readonly call: ChaserCall;
  readonly next: ChaserCall | null;
  readonly qsl: Message | null;
  readonly qslMessage: string | null;
}

export function answerCalls(
  messages: readonly Message[],
  calls: readonly ChaserCall[],
  endedAt: number | null,
): readonly OtaContact[] {
  const commands = linesOf(messages.toSorted(byTime), 'qsl').filter(
    ({ message }) => endedAt === null || message.createdAt <= endedAt,
  );
  const answered = calls.map((call, index): AnsweredCall => {
    const next = nextCall(calls, index);
    const command = commands.findLast(
      ({ message: { createdAt }, line }) =>
        createdAt >= call.at && createdAt < (next?.at ?? Infinity) && line.callsign === call.callsign,
    );
    return { call, next, qsl: command?.message ?? null, qslMessage: command?.line.message || null };
  });
  const refusals = matchQslRefusals(messages, answered);
  return answered.map((one) => contactOf(one, one.qsl ? refusals.get(one.qsl.id) : undefined));
}

function contactOf({ call, next, qsl, qslMessage }: AnsweredCall, refusal: Message | undefined): OtaContact {
  const qslRepeat =
    refusal !== undefined &&
    lineOf(refusal).kind === 'no-chase' &&
    qsl?.state === 'acked' &&
    qsl.resolvedAt !== null &&
    refusal.createdAt > qsl.resolvedAt + QSL_REPEAT_GAP_MS;
  const isRefused = refusal !== undefined && !qslRepeat;
  const isOpen = qsl === null || isRefused || qsl.state === 'failed' || qsl.state === 'rejected';
  return {
    ...call,
    qsl,
    qslMessage,
    qslRefusal: isRefused ? refusal.text.trim() : null,
    qslRefusalId: refusal?.id ?? null,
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

/** The bot's refusal of each QSL, by the QSL's id. A refusal belongs to one QSL and a QSL has one refusal. */
function matchQslRefusals(
  messages: readonly Message[],
  answered: readonly AnsweredCall[],
): ReadonlyMap<string, Message> {
  const byQsl = new Map(answered.flatMap(({ call, qsl }) => (qsl ? [[qsl.id, { call, qsl }] as const] : [])));
  const candidates = [...byQsl.values()].sort((a, b) => lastOnAirAt(b.qsl) - lastOnAirAt(a.qsl));
  const matched = new Map<string, Message>();
  for (const refusal of messages.toSorted(byTime)) {
    const line = lineOf(refusal);
    if (line.kind !== 'qsl-refused' && line.kind !== 'no-chase') continue;
    const { createdAt: at } = refusal;
    const named = line.kind === 'no-chase' ? line.callsign : null;
    const open = candidates.filter(
      ({ call, qsl }) => !matched.has(qsl.id) && (named === null || sameStation(call.callsign, named)),
    );
    const refused =
      open.find(({ qsl }) => lastOnAirAt(qsl) <= at) ??
      // The QSL went out once more after it had been refused. One that was written since then is another one.
      (named === null ? undefined : open.find(({ qsl }) => qsl.createdAt <= at));
    if (refused) matched.set(refused.qsl.id, refusal);
  }
  return matched;
}
