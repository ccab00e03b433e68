import { expect, test } from 'vitest';
import { botTalk } from '../../test/bot-talk';
import { storedMessage } from '../../test/stored-message';
import { deriveOtaSession } from './bot/session';
import { type HostSourceFacts, hostSource, isBotSilent, modeShown } from './tab-mode';

const MINUTE = 60_000;

test('an op of the own goes before what was chosen, and stays an hour after its end', () => {
  const live = ['>HOST', 'N0CALL is on the air from Anytown.'];
  const shown = (
    lines: readonly string[],
    chosen: 'idle' | 'host-setup' | 'chasing',
    minute = 3,
    wrapUpDismissed = -1,
  ) =>
    modeShown(deriveOtaSession(botTalk(...lines), { ownCall: 'N0CALL' }), chosen, {
      now: minute * MINUTE,
      wrapUpDismissed,
    });
  expect(shown([], 'host-setup')).toBe('host-setup');
  expect(shown(['>HOST'], 'host-setup')).toBe('host-setup');
  expect(shown(live, 'host-setup')).toBe('hosting');
  expect(shown(live, 'chasing')).toBe('chasing');
  const ended = [...live, '>DONE'];
  expect(shown(ended, 'chasing', 61)).toBe('ended');
  expect(shown(ended, 'chasing', 62)).toBe('chasing');
  expect(shown(ended, 'idle', 3, 0)).toBe('idle');
});

test('the other source stands in for one that has nothing', () => {
  const facts: HostSourceFacts = {
    chosen: 'internet',
    fallback: true,
    hasSnapshot: false,
    siteProblem: null,
    botHosts: 0,
    siteHosts: 0,
    botSilent: false,
  };
  expect(hostSource(facts)).toBe('internet');
  expect(hostSource({ ...facts, siteProblem: 'unreachable' })).toBe('aprs');
  expect(hostSource({ ...facts, siteProblem: 'unreachable', fallback: false })).toBe('internet');
  expect(hostSource({ ...facts, siteProblem: 'unreachable', hasSnapshot: true })).toBe('internet');
  const byRadio = { ...facts, chosen: 'aprs', siteHosts: 3 } as const;
  expect(hostSource(byRadio)).toBe('aprs');
  expect(hostSource({ ...byRadio, botSilent: true })).toBe('internet');
  expect(hostSource({ ...byRadio, botSilent: true, botHosts: 1 })).toBe('aprs');
});

test('the bot has two minutes to answer a CQ that has reached it', () => {
  const asked = { kind: 'waiting', askedAt: 0 } as const;
  const cq = storedMessage({ direction: 'out', text: 'CQ!', state: 'acked', createdAt: 0, resolvedAt: MINUTE });
  expect(isBotSilent(asked, cq, 3 * MINUTE)).toBe(false);
  expect(isBotSilent(asked, cq, 3 * MINUTE + 1)).toBe(true);
  expect(isBotSilent(asked, { ...cq, state: 'transmitted' }, 9 * MINUTE)).toBe(false);
  expect(isBotSilent(asked, { ...cq, state: 'failed' }, 0)).toBe(true);
});
