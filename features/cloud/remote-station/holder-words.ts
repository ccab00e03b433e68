/*
 * Turns what is known about the device holding the station into translated text, mostly paired
 * with a tone that the caller can colour. Whether that device is quiet, and what became of a
 * relayed message or a beacon request, is decided in holder-views; this code picks the words for
 * each outcome. The time, the translator and the clock come in as arguments, so an age is only as
 * fresh as the `now` it was given. A beacon just asked for and the last one reported share the
 * same choice of route and the same suffix for a repeat.
 */
import type { LeaseStatus, StationReport } from '../../../engine/features/cloud';
import { silenceLabel } from '../../../foundation/locale/format-time';
import type { Translate } from '../../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../../i18n/catalog';
import { type BeaconAskView, type HolderRadio, holderQuietSince, holderRadio, type RelayView } from './holder-views';

type ReportedBeacon = NonNullable<StationReport['beacon']>;

/** How what is said about the other device sounds: it does its work, it may not, it doesn't. */
export type Tone = 'ok' | 'warn' | 'bad' | 'plain';

export interface TonedText {
  readonly text: string;
  readonly tone: Tone;
}

/** How the device that holds the station is doing, in one line. Null while none does, or without its name. */
export function holderLine(lease: LeaseStatus, holder: string | null, now: number, t: Translate): TonedText | null {
  // The radio is worked out first because without one there is nothing to say after the name.
  const radio = holderRadio(lease);
  if (lease.kind !== 'elsewhere' || holder === null || !radio) return null;
  const quietSince = holderQuietSince(lease, now);
  // This is `false` when the device has never checked in, and the `filter(Boolean)` below then
  // drops it from the line.
  const checkedIn = lease.seenAt !== null && t('remote.seen', { age: silenceLabel(now - lease.seenAt) });
  // Silence replaces both the check-in age and the background remark. With `quietSince` an hour
  // before `now`, the line is the name, the radio and one quiet part with that hour as its age.
  const parts =
    quietSince === null
      ? [checkedIn, lease.report?.background && t('remote.background')]
      : [t('remote.quiet', { age: silenceLabel(now - quietSince) })];
  // Silence outranks the radio in the tone: a device last reported with its radio up still gets
  // 'warn' once it is quiet.
  return {
    text: [holder, radioWords(radio, t), ...parts].filter(Boolean).join(' · '),
    tone: quietSince !== null ? 'warn' : radio.kind === 'up' ? 'ok' : 'bad',
  };
}

/**
 * The order matters: 'none' has its own message, and a missing name needs one without a `{radio}`
 * slot. Any remaining kind becomes part of the message key, so a new kind needs a message too.
 */
function radioWords(radio: HolderRadio, t: Translate): string {
  if (radio.kind === 'none') return t('remote.radio.none');
  if (radio.name === null) return t('remote.radio.upUnnamed');
  return t(`remote.radio.${radio.kind}`, { radio: radio.name });
}

/** The reasons of devices, which may be newer than this one. */
const PROBLEMS: ReadonlyMap<string, MessageKey> = new Map([
  ['no-radio', 'remote.reason.noRadio'],
  ['no-link', 'remote.reason.noLink'],
  ['no-internet', 'remote.reason.noInternet'],
  ['send-via', 'remote.reason.sendVia'],
  ['path', 'remote.reason.path'],
  ['held', 'remote.reason.held'],
  ['address', 'remote.reason.address'],
  ['not-taking', 'remote.reason.notTaking'],
]);

/** Why the device that holds the station doesn't send a message; null for a reason without words. */
export function carryProblemText(reason: string, holder: string, t: Translate): string | null {
  // A reason missing from the map gives `undefined` here and null to the caller, so a newer
  // device's reason shows no text instead of a raw code.
  const key = PROBLEMS.get(reason);
  return key ? t(key, { holder }) : null;
}

export interface RelayWords {
  /** Stands where other messages say how far they have come. */
  readonly label: string;
  /**
   * Null when the label is enough, or when the reason for a held message has no words.
   */
  readonly line: string | null;
  readonly tone: Tone;
}

export function relayWords(view: RelayView, holderName: string | null, now: number, t: Translate): RelayWords {
  // The fallback name only fills the sentences. The 'expired' case still tests `holderName`
  // itself, since it has a separate sentence for when no device is known.
  const holder = holderName ?? t('lease.anotherDevice');
  const label = t(`remote.relay.${view.kind}`, { holder });
  switch (view.kind) {
    case 'held':
      return { label, line: carryProblemText(view.reason, holder, t), tone: 'bad' };
    case 'expired': {
      const line =
        holderName === null ? t('remote.relay.expired.lineAlone') : t('remote.relay.expired.line', { holder });
      return { label, line, tone: 'bad' };
    }
    case 'waiting': {
      // Waiting is unremarkable until the holder falls silent; only then does the line give the
      // age of that silence and the tone turn to 'warn'.
      const { quietSince } = view;
      if (quietSince === null) return { label, line: null, tone: 'plain' };
      return { label, line: t('remote.relay.quiet', { holder, age: silenceLabel(now - quietSince) }), tone: 'warn' };
    }
    default:
      return { label, line: null, tone: 'plain' };
  }
}

/** What has come of asking that device to beacon. `clock` writes a time of day. */
export function beaconAskWords(
  view: BeaconAskView,
  holder: string,
  clock: (at: number) => string,
  t: Translate,
): TonedText {
  switch (view.kind) {
    case 'asked':
      return { text: t('remote.ask.asked', { holder }), tone: 'plain' };
    case 'sent': {
      const sent = t(SENT[beaconRoute(view.beacon)], { holder, time: clock(view.at) });
      return { text: withRepeat(sent, view.beacon, t), tone: 'ok' };
    }
    case 'failed':
      return { text: t('remote.ask.failed', { holder, problem: view.problem }), tone: 'bad' };
    case 'silent':
      return { text: t('remote.ask.silent', { holder }), tone: 'warn' };
    case 'unknown':
      return { text: t('ota.host.beaconAsked', { holder }), tone: 'plain' };
  }
}

export function lastBeaconWords(beacon: ReportedBeacon, now: number, t: Translate): string {
  const words = t(`remote.lastBeacon.${beaconRoute(beacon)}`, { age: silenceLabel(now - beacon.at) });
  return withRepeat(words, beacon, t);
}

/**
 * The keys of this table are also the type that `beaconRoute` returns. A new route needs an entry
 * here and a matching `remote.lastBeacon` message, because `lastBeaconWords` builds its key from
 * the route.
 */
const SENT = {
  both: 'remote.ask.sentBoth',
  rf: 'remote.ask.sentRf',
  is: 'remote.ask.sentIs',
  any: 'remote.ask.sent',
} as const;

function beaconRoute(beacon: ReportedBeacon | null): keyof typeof SENT {
  // RF and internet together give 'both', and RF alone gives 'rf'. Below, internet alone gives
  // 'is', while neither of them, or no beacon at all, gives 'any'.
  if (beacon?.rf) return beacon.internet ? 'both' : 'rf';
  return beacon?.internet ? 'is' : 'any';
}

function withRepeat(words: string, beacon: ReportedBeacon | null, t: Translate): string {
  return beacon?.repeated ? `${words} ${t('remote.ask.repeated')}` : words;
}
