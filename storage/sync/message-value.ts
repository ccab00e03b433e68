/*
 * Turns a row of `messages` into the value that devices exchange, and reads such a value back from
 * untrusted input. Both ways end in `withOptional`, so the members come out in one order and an
 * optional one without a valid value is absent. Two more functions work on the results: one tells
 * whether two values are equal, the other joins what two devices know of a delivery.
 */
import {
  deviceLabelOf,
  type FailureReason,
  failureReasonOf,
  type MessageVia,
  messageViaOf,
} from '../messages/message-rows';
import type { SqlRow } from '../sql';
import { numberOf, numberOrNull, textOf, textOrNull } from '../sql-values';

/**
 * A message as its record carries it. Every device has to write the same text for the same message, or the devices
 * would push it back and forth for ever: the members stand in this order, and the optional ones are left out when
 * they have no value.
 */
export interface MessageValue {
  readonly threadId: string;
  readonly direction: 'in' | 'out';
  readonly kind: string;
  readonly peerCall: string;
  readonly peerSsid: number;
  readonly ownCall: string;
  readonly ownSsid: number;
  readonly text: string;
  readonly wireId: string | null;
  readonly state: string | null;
  readonly attempts: number;
  readonly createdAt: number;
  readonly transmittedAt: number | null;
  readonly digipeatedAt: number | null;
  readonly resolvedAt: number | null;
  readonly transmittedVia: string | null;
  readonly digipeatedVia: string | null;
  readonly resolvedVia: string | null;
  readonly cancelledAt: number | null;
  readonly groupId: string | null;
  readonly partIndex: number | null;
  readonly partTotal: number | null;
  readonly readAt: number | null;
  readonly editedAt: number | null;
  /**
   * True or absent, never false: a second way to say "no" would give a second text for the same
   * message.
   */
  readonly relay?: true;
  readonly tocall?: string;
  readonly via?: MessageVia;
  readonly failureReason?: FailureReason;
  readonly sentBy?: string;
}

/** How far a message came, as one device knows it. */
export type DeliveryFacts = Pick<
  MessageValue,
  'state' | 'digipeatedAt' | 'digipeatedVia' | 'resolvedAt' | 'resolvedVia'
>;

/**
 * A new optional member has to be named here, in `OPTIONAL_MEMBERS` and in `withOptional`;
 * otherwise it counts as fixed and needs a check.
 */
type OptionalMember = 'relay' | 'tocall' | 'via' | 'failureReason' | 'sentBy';
type FixedMembers = Omit<MessageValue, OptionalMember>;

/** The value of a row of `messages`. */
export function messageValue(row: SqlRow, deviceLabel: string | null): MessageValue {
  // The order written here has to match that of `MEMBER_CHECKS`, from which a value that was read
  // takes its own.
  const fixed: FixedMembers = {
    threadId: textOf(row.thread_id),
    direction: row.direction === 'out' ? 'out' : 'in',
    kind: textOf(row.kind),
    peerCall: textOf(row.peer_call),
    peerSsid: numberOf(row.peer_ssid),
    ownCall: textOf(row.own_call),
    ownSsid: numberOf(row.own_ssid),
    text: textOf(row.text),
    wireId: textOrNull(row.wire_id),
    state: textOrNull(row.state),
    attempts: numberOf(row.attempts),
    createdAt: numberOf(row.created_at),
    transmittedAt: numberOrNull(row.transmitted_at),
    digipeatedAt: numberOrNull(row.digipeated_at),
    resolvedAt: numberOrNull(row.resolved_at),
    transmittedVia: textOrNull(row.transmitted_via),
    digipeatedVia: textOrNull(row.digipeated_via),
    resolvedVia: textOrNull(row.resolved_via),
    cancelledAt: numberOrNull(row.cancelled_at),
    groupId: textOrNull(row.group_id),
    partIndex: numberOrNull(row.part_index),
    partTotal: numberOrNull(row.part_total),
    readAt: numberOrNull(row.read_at),
    editedAt: numberOrNull(row.edited_at),
  };
  // A row without an origin takes the label of this device; any other keeps the one stored with
  // it.
  return withOptional(fixed, {
    relay: row.origin === 'relay',
    tocall: row.tocall,
    via: row.via,
    failureReason: row.failure_reason,
    sentBy: row.origin === null ? deviceLabel : row.sent_by,
  });
}

/** Reads what another device wrote; null when it is no message. */
export function readMessageValue(value: unknown): MessageValue | null {
  if (typeof value !== 'object' || value === null) return null;
  const members = value as Readonly<Record<string, unknown>>;
  // The names come from the checks and not from the input, which drops unknown members and
  // restores the order whatever order the other device used.
  const names = Object.keys(MEMBER_CHECKS) as (keyof FixedMembers)[];
  // A member that is missing is undefined and fails even the checks that allow null, so one absent
  // fixed member rejects the whole message.
  if (!names.every((name) => MEMBER_CHECKS[name](members[name]))) return null;
  const fixed = Object.fromEntries(names.map((name) => [name, members[name]])) as unknown as FixedMembers;
  // An optional member that is invalid is merely left out; it doesn't reject the message.
  return withOptional(fixed, { ...members, relay: members.relay === true });
}

/**
 * The order of members plays no part here, and an optional member that both lack is undefined on
 * both sides and so equal.
 */
export function sameMessageValue(a: MessageValue, b: MessageValue): boolean {
  return [...Object.keys(MEMBER_CHECKS), ...OPTIONAL_MEMBERS].every(
    (name) => a[name as keyof MessageValue] === b[name as keyof MessageValue],
  );
}

/** Adds to what one device knows what another has heard; null when that is nothing new. */
export function foldEvidence(base: DeliveryFacts, other: DeliveryFacts): DeliveryFacts | null {
  // Neither argument is changed. With a base that is 'transmitted' and another that was digipeated
  // at 100 and 'acked' at 200, the first step gives 'digipeated' with 100, the second 'acked' with
  // 200, and both times are kept.
  let folded: DeliveryFacts | null = null;
  if (other.digipeatedAt !== null && base.digipeatedAt === null) {
    // Only 'transmitted' moves on. A base that is already answered gains the time and the way, but
    // its state doesn't fall back.
    const state = base.state === 'transmitted' ? 'digipeated' : base.state;
    folded = { ...base, state, digipeatedAt: other.digipeatedAt, digipeatedVia: other.digipeatedVia };
  }
  // The answer known first stays: an 'acked' base is not turned by a 'rejected' from elsewhere,
  // nor the other way round.
  if (isAnswered(other.state) && !isAnswered(base.state)) {
    const { state, resolvedAt, resolvedVia } = other;
    // Builds on the step above where there was one, or its digipeat would be lost.
    folded = { ...(folded ?? base), state, resolvedAt, resolvedVia };
  }
  return folded;
}

export function isAnswered(state: string | null): state is 'acked' | 'rejected' {
  return state === 'acked' || state === 'rejected';
}

const isText = (value: unknown) => typeof value === 'string';
const isTextOrNull = (value: unknown) => value === null || isText(value);
/**
 * `Number.isFinite` converts nothing, so "5" fails as well as NaN and the infinities.
 */
const isNumber = (value: unknown) => Number.isFinite(value);
const isNumberOrNull = (value: unknown) => value === null || isNumber(value);

/**
 * The type demands a check for each fixed member. The order of the keys matters too, since
 * `readMessageValue` builds its result in it.
 */
const MEMBER_CHECKS: Readonly<Record<keyof FixedMembers, (value: unknown) => boolean>> = {
  threadId: isText,
  direction: (value) => value === 'in' || value === 'out',
  kind: isText,
  peerCall: isText,
  peerSsid: isNumber,
  ownCall: isText,
  ownSsid: isNumber,
  text: isText,
  wireId: isTextOrNull,
  state: isTextOrNull,
  attempts: isNumber,
  createdAt: isNumber,
  transmittedAt: isNumberOrNull,
  digipeatedAt: isNumberOrNull,
  resolvedAt: isNumberOrNull,
  transmittedVia: isTextOrNull,
  digipeatedVia: isTextOrNull,
  resolvedVia: isTextOrNull,
  cancelledAt: isNumberOrNull,
  groupId: isTextOrNull,
  partIndex: isNumberOrNull,
  partTotal: isNumberOrNull,
  readAt: isNumberOrNull,
  editedAt: isNumberOrNull,
};

/**
 * The type refuses a wrong name but doesn't notice a missing one, and `sameMessageValue` would
 * then overlook differences in that member.
 */
const OPTIONAL_MEMBERS = ['relay', 'tocall', 'via', 'failureReason', 'sentBy'] as const satisfies OptionalMember[];

/** Adds the optional members that have a valid value, in their order. */
function withOptional(fixed: FixedMembers, optional: { readonly [Name in OptionalMember]?: unknown }): MessageValue {
  const via = messageViaOf(optional.via);
  const failureReason = failureReasonOf(optional.failureReason);
  // A received message never carries a sender's label, even when the record or the row offers one.
  const sentBy = fixed.direction === 'out' ? deviceLabelOf(optional.sentBy) : null;
  // Spreading `false` adds no member, which is how those without a value stay out of the text.
  return {
    ...fixed,
    ...(optional.relay === true && { relay: true }),
    ...(typeof optional.tocall === 'string' && { tocall: optional.tocall }),
    ...(via !== null && { via }),
    ...(failureReason !== null && { failureReason }),
    ...(sentBy !== null && { sentBy }),
  };
}
