import { describe, expect, test } from 'vitest';
import { parseCallsign } from '../core';
import {
  acknowledgesAs,
  checkExtraIdentity,
  type ExtraIdentity,
  normalizeExtraIdentities,
  ownThreadReply,
  resolveSendAs,
  sendAsChoices,
} from './identities';

const merging = (callsign: string): ExtraIdentity => ({ callsign, ack: true, mergeThreads: true });
const apart = (callsign: string, ack = true): ExtraIdentity => ({ callsign, ack });

test('a stored list keeps each callsign once, in one spelling, and never the station itself', () => {
  const stored = [
    { callsign: 'n0call-10 ', ack: 'yes', mergeThreads: false },
    { callsign: 'N0CALL-10', ack: true },
    { callsign: 'N0CALL-9' },
    { callsign: 'n0call-0', ack: true, mergeThreads: true },
    { callsign: 'N0CALL-0-*' },
    { callsign: 'N0CALL-3-*' },
    { callsign: 7 },
    null,
  ];
  expect(normalizeExtraIdentities(stored, 'n0call-9')).toEqual([
    { callsign: 'N0CALL-10', ack: false },
    { callsign: 'N0CALL', ack: true, mergeThreads: true },
    { callsign: 'N0CALL-*', ack: false },
  ]);
  const many = Array.from({ length: 10 }, (_, ssid) => ({ callsign: `N0CALL-${ssid}` }));
  expect(normalizeExtraIdentities(many, '')).toHaveLength(8);
});

test.each([
  ['N0CALL 5', undefined, 'invalid'],
  ['n0call-9', undefined, 'primary'],
  ['N0CALL-*', undefined, 'full'],
  ['N0CALL-*', 'N0CALL-10', null],
  ['N0CALL-10', 'N0CALL-10', null],
  ['N0CALL-11', 'N0CALL-10', 'duplicate'],
] as const)('"%s" in the place of %s in a full list: %s', (text, edited, problem) => {
  const extraIdentities = Array.from({ length: 8 }, (_, place) => apart(`N0CALL-${place + 10}`));
  expect(checkExtraIdentity(text, { callsign: 'N0CALL-9', extraIdentities }, edited)).toBe(problem);
});

test.each([
  ['N0CALL', true],
  ['N0CALL-5', true],
  ['N0CALL-7', false],
  ['N1XYZ', true],
])('an entry for one SSID decides before the one for all: %s is acknowledged: %s', (callsign, ack) => {
  const config = { callsign: 'N0CALL', extraIdentities: [apart('N0CALL-*', false), apart('N0CALL-5')] };
  expect(acknowledgesAs(config, parseCallsign(callsign)!)).toBe(ack);
});

describe('a reply', () => {
  const config = {
    callsign: 'N0CALL',
    extraIdentities: [merging('N0CALL-5'), apart('N0CALL-10'), merging('N0CALL-*')],
  };

  test('in the station’s conversation offers who shares it, and prefers who was written to last', () => {
    const messages = [
      { direction: 'out', own: 'N0CALL' },
      { direction: 'in', own: 'N0CALL-7' },
      { direction: 'out', own: 'N0CALL' },
    ] as const;
    const choices = ['N0CALL', 'N0CALL-5', 'N0CALL-7'];
    expect(sendAsChoices(config, messages)).toEqual({ choices, preferred: 'N0CALL-7' });
    const apartNow = [...messages, { direction: 'in', own: 'N0CALL-10' }] as const;
    expect(sendAsChoices(config, apartNow)).toEqual({ choices, preferred: 'N0CALL' });
    expect(sendAsChoices({ callsign: ' ', extraIdentities: [] }, [])).toEqual({ choices: [' '], preferred: ' ' });
  });

  test.each([
    ['N0CALL-10', { as: 'N0CALL-10', callsign: 'N0CALL-10', instead: null, filedHere: true }],
    ['N0CALL-5', { as: 'N0CALL-5', callsign: 'N0CALL-5', instead: null, filedHere: false }],
    ['N0CALL', { as: 'N0CALL', callsign: 'N0CALL', instead: null, filedHere: false }],
    ['N1OLD', { as: null, callsign: 'N0CALL', instead: 'gone', filedHere: false }],
  ])('in the conversation of %s', (own, reply) => expect(ownThreadReply(config, own)).toEqual(reply));

  test('goes out as the station when the callsign asked for is not ours, and somebody hears of it', () => {
    expect(resolveSendAs(config, undefined)).toEqual({ as: null, report: null });
    expect(resolveSendAs(config, 'n0call-10')).toEqual({ as: { call: 'N0CALL', ssid: 10 }, report: null });
    const { as, report } = resolveSendAs(config, 'N1OLD');
    expect(as).toBeNull();
    expect(report?.message).toBe('send as an identity this install does not hold; sent as the station');
  });
});
