/*
 * Checks the link tracker as a pure function, without a server or a clock. The helper turns a
 * short string of frame types into events, feeds each result into the next call, and collects the
 * reported changes along with the final link.
 */
import { expect, test } from 'vitest';
import { expireLinks, type KissServerLinks, trackLink } from './program-links';

const NONE: KissServerLinks = new Map();

/** The frames that a program and its other station exchange, one a second; "<" marks those heard on the radio. */
function track(frames: string, links = NONE) {
  const changes: string[] = [];
  frames.split(' ').forEach((frame, at) => {
    const heardOn = frame.startsWith('<') ? 'radio' : null;
    const type = frame.replace('<', '');
    const tracked = trackLink(links, { at: at * 1000, ours: 'N0CALL', theirs: 'N0BBS', type, heardOn });
    // Each step continues from the map that the last one returned; the map passed in is left
    // alone, which a later test relies on.
    links = tracked.links;
    if (tracked.change) changes.push(`${frame}: ${tracked.change.kind}`);
  });
  return { links, changes, link: links.get('N0CALL|N0BBS') };
}

test.each([
  ['SABM <UA I <RR DISC <UA', ['<UA: up', '<UA: down'], undefined],
  ['SABM <DM', ['<DM: refused'], undefined],
  ['SABM DISC <UA', [], undefined],
  ['SABM <RR', ['<RR: up'], 'up'],
  ['<I', ['<I: up'], 'up'],
  ['I SABME', ['I: up', 'SABME: down'], 'calling'],
  ['I DISC RR', ['I: up'], 'closing'],
  ['I <DM', ['I: up', '<DM: down'], undefined],
])('%s', (frames, changes, phase) => {
  const tracked = track(frames);
  expect(tracked.changes).toEqual(changes);
  expect(tracked.link?.phase).toBe(phase);
});

test('a link remembers where the other station was heard, while the program goes on sending', () => {
  expect(track('SABM <UA I I').link).toEqual({
    ours: 'N0CALL',
    theirs: 'N0BBS',
    channelId: 'radio',
    since: 0,
    lastAt: 3000,
    frames: 4,
    phase: 'up',
    wasUp: true,
  });
});

test('the map stays the same one until something happens, and an old one never changes', () => {
  expect(track('<UA DISC DM UI').links).toBe(NONE);
  const { links } = track('I');
  track('RR DISC UA', links);
  expect(links.get('N0CALL|N0BBS')).toMatchObject({ frames: 1, phase: 'up' });

  // The link was last active at 0, so 900,000 ms of silence is still allowed and one more ends it.
  expect(expireLinks(links, 900_000)).toEqual({ links, gone: [] });
  expect(expireLinks(links, 900_000).links).toBe(links);
  expect(expireLinks(links, 900_001)).toEqual({ links: NONE, gone: [...links.values()] });
});
