import { expect, test } from 'vitest';
import { defaultChannel } from '../links/channels/channel';
import {
  blankRule,
  DEFAULT_DIGIPEATER,
  digiBlocker,
  moveRule,
  normalizeDigipeater,
  presetRules,
  reviewSources,
  ruleMatchText,
} from './digipeater-settings';

test('stored rules come out whole, with their places where they say no better', () => {
  const stored = {
    enabled: true,
    preset: 'CUSTOM',
    rules: [
      { alias: ' ' },
      { alias: 'wide' },
      { id: 'a', alias: 'RELAY', aliasType: 'exact', action: 'drop', priority: 1500, maxHops: 7, viscousMs: 45_000 },
      { id: 'b', alias: 'TRACE', enabled: false, priority: 2.6, maxHops: 0, viscousMs: -1, fromChannelId: 'radio' },
      { id: 'c', alias: 'TRACE', maxHops: '3', toChannelIds: ['a', 'b', '', 'a'], toChannelId: 'old' },
    ],
    sources: ['N0CALL', 1],
  };
  const blank = { ...blankRule('rule-1'), priority: 1 };
  expect(normalizeDigipeater(stored)).toEqual({
    enabled: true,
    preset: 'fill-in',
    rules: [
      blank,
      {
        ...blank,
        id: 'a',
        alias: 'RELAY',
        aliasType: 'exact',
        action: 'drop',
        priority: 999,
        maxHops: 3,
        viscousMs: 30_000,
      },
      { ...blank, id: 'b', alias: 'TRACE', enabled: false, priority: 3, maxHops: 1, fromChannelIds: ['radio'] },
      { ...blank, id: 'c', alias: 'TRACE', priority: 4, toChannelIds: ['a', 'b'] },
    ],
    sourcesOnly: false,
    sources: ['N0CALL'],
  });
  expect(normalizeDigipeater(null)).toBe(DEFAULT_DIGIPEATER);
});

const radio = defaultChannel('usb', { enabled: true });
const server = defaultChannel('aprs-is', { enabled: true });

test.each([
  ['no-callsign', {}, [radio], ''],
  ['no-rf-channel', {}, [server, { ...radio, enabled: false }], 'N0CALL'],
  ['receive-only', {}, [server, { ...radio, isTransmit: false }], 'N0CALL'],
  ['no-sources', { sourcesOnly: true, sources: ['?'] }, [radio], 'N0CALL'],
  ['no-rules', { preset: 'custom', sources: ['?'] }, [radio], 'N0CALL'],
  [null, {}, [radio], 'N0CALL'],
] as const)('what stands in its way: %s', (blocker, settings, channels, callsign) =>
  expect(digiBlocker({ ...DEFAULT_DIGIPEATER, ...settings }, channels, callsign)).toBe(blocker),
);

test('a moved rule takes its new place in the order; past the ends nothing moves', () => {
  const rules = ['a', 'b', 'c'].map((id) => ({ ...blankRule(id), priority: 500 }));
  const order = moveRule(rules, 2, -1).map(({ id, priority }) => id + priority);
  expect(order).toEqual(['a0', 'c1', 'b2']);
  expect(moveRule(rules, 0, -1)).toBe(rules);
  expect(moveRule(rules, 2, 1)).toBe(rules);
});

test('says what a rule answers to', () => {
  const rules = [
    ...presetRules('fill-in'),
    ...presetRules('wide-area'),
    { ...blankRule('x'), aliasType: 'exact' } as const,
  ];
  expect(rules.map(ruleMatchText)).toEqual(['WIDE1-1', 'WIDE1-1 – WIDE2-2', 'WIDE']);
});

test('the list of stations is stored as it was understood', () =>
  expect(reviewSources(['n0call', 'N0*', '*N1'])).toEqual({
    text: ['N0*'],
    rejected: [{ text: '*N1', reason: 'bad-wildcard' }],
  }));
