/*
 * Pins down what this device says about the one that holds the station: the fate of a message left
 * to it, the answer to a request to beacon, and the line on its state. Leases are built by heldBy
 * and times are offsets from the fixed NOW, so no clock is involved. Many rows come in pairs on
 * either side of a limit, and others show which fact wins when several apply.
 */
import { expect, test } from 'vitest';
import type { LeaseStatus, StationReport } from '../../../engine/features/cloud';
import { t } from '../../../foundation/locale/language';
import { beaconAskView, type RelayFacts, relayView } from './holder-views';
import { holderLine } from './holder-words';

const NOW = 10_000_000;
const REPORT: StationReport = {
  at: NOW,
  background: false,
  takesRequests: true,
  links: [],
  beacon: null,
  asked: null,
  held: [],
};

/**
 * A partial report is laid over REPORT, whereas null stays null and stands for a holder that tells
 * nothing of itself.
 */
function heldBy(report: Partial<StationReport> | null, seenAt: number | null = NOW): LeaseStatus {
  return {
    kind: 'elsewhere',
    station: 'Q0OWN',
    holderName: 'Shack',
    confirmedAt: NOW,
    seenAt,
    holderHasRf: true,
    report: report && { ...REPORT, ...report },
  };
}

// Age is checked first, so a pending message of 900,001 ms is expired rather than uploading, while
// one of exactly 900,000 ms still waits. The quiet limit is inclusive: a holder seen 300,000 ms
// ago already counts as quiet.
test.each<[string, Partial<RelayFacts>, object]>([
  ['that has just its time left', { createdAt: NOW - 900_000 }, { kind: 'waiting', quietSince: null }],
  ['that is too old', { createdAt: NOW - 900_001, pending: true }, { kind: 'expired' }],
  ['that nobody else sends', { lease: { kind: 'free' }, pending: true }, { kind: 'here' }],
  ['that hasn’t left this device', { pending: true }, { kind: 'uploading' }],
  [
    'that the holder keeps',
    { lease: heldBy({ held: [{ id: '1', reason: 'path' }] }) },
    { kind: 'held', reason: 'path' },
  ],
  [
    'of which the holder hears nothing',
    { lease: heldBy({ takesRequests: false }) },
    { kind: 'held', reason: 'not-taking' },
  ],
  ['for a holder that is away', { lease: heldBy(null, NOW - 300_000) }, { kind: 'waiting', quietSince: NOW - 300_000 }],
])('a message %s', (_which, facts, view) => {
  // The defaults describe a fresh message that has reached the account, with a holder just seen;
  // each row's facts come last and override them.
  expect(relayView({ id: '1', createdAt: NOW, now: NOW, pending: false, lease: heldBy({}), ...facts })).toEqual(view);
});

const beacon = (at: number) => ({ at, rf: true, internet: false, repeated: false });
const answered = (at: number, problem: string | null = null) => ({ at, problem });

// An answer is late only after more than 45,000 ms. A beacon may predate the request by up to
// 10,000 ms, as the two clocks can differ, so one at NOW - 10,001 is ignored. Once there is an
// answer lateness no longer matters, and a reported problem outweighs even a beacon.
test.each<[string, LeaseStatus, number, object]>([
  ['is awaited', heldBy({}), 45_000, { kind: 'asked' }],
  ['stays away', heldBy({}), 45_001, { kind: 'silent' }],
  ['can’t be told', heldBy(null), 45_001, { kind: 'unknown' }],
  [
    'is a beacon',
    heldBy({ beacon: beacon(NOW - 10_000) }),
    0,
    { kind: 'sent', beacon: beacon(NOW - 10_000), at: NOW - 10_000 },
  ],
  ['was no beacon from before', heldBy({ beacon: beacon(NOW - 10_001) }), 0, { kind: 'asked' }],
  ['is a word alone', heldBy({ asked: answered(NOW + 5) }), 90_000, { kind: 'sent', beacon: null, at: NOW + 5 }],
  [
    'is a problem',
    heldBy({ asked: answered(NOW, 'No fix'), beacon: beacon(NOW) }),
    0,
    { kind: 'failed', problem: 'No fix' },
  ],
])('the answer to a request to beacon %s', (_how, lease, after, view) => {
  expect(beaconAskView(NOW, lease, NOW + after)).toEqual(view);
});

const link = (name: string, rf: boolean, up: boolean) => ({ name, rf, up, rx: 0, tx: 0 });

// In the second row 'Net' is passed over because it isn't rf, and 'Mobile' is preferred to 'HT'
// because it is up. With no radio up, the first one is named as not connected. A null seenAt
// leaves out the part about checking in.
test.each<[LeaseStatus, string, string]>([
  [heldBy(null), 'Shack · radio connected · checked in 0s ago', 'ok'],
  [
    heldBy({
      background: true,
      links: [link('Net', false, true), link('HT', true, false), link('Mobile', true, true)],
    }),
    'Shack · Mobile connected · checked in 0s ago · in the background',
    'ok',
  ],
  [heldBy({ links: [link('HT', true, false)] }, null), 'Shack · HT not connected', 'bad'],
  [heldBy({ background: true }, NOW - 300_000), 'Shack · no radio · not heard from for 5m', 'warn'],
])('the device on the air says how it is doing', (lease, text, tone) => {
  expect(holderLine(lease, 'Shack', NOW, Object.assign(t, { language: 'en' as const }))).toEqual({ text, tone });
});
