/*
 * Checks how the group server's replies become a directory, a roll or an answer about one group.
 * Each conversation is a list of lines in which a leading "> " marks a sent message. A line's
 * index serves as its time, so an expected "at" is the position of the question.
 */
import { expect, test } from 'vitest';
import { storedMessage } from '../../../test/stored-message';
import { latestDirectory, latestMyGroups, parseGroupEntry, parseMemberCount } from './group-replies';

const conversation = (...lines: readonly string[]) =>
  lines.map((line, index) => {
    const isSent = line.startsWith('> ');
    return storedMessage({ direction: isSent ? 'out' : 'in', text: isSent ? line.slice(2) : line, createdAt: index });
  });

test('a directory comes in pieces, with other answers between them', () => {
  // The newest "D" has index 2, so OLD(9) stays out. The "+" joins WXNET(12) to the description on
  // the next line, and an "O:" marks the group that follows it, here MINE.
  const messages = conversation(
    '> D',
    'OLD(9) <From an earlier question>',
    '> D',
    'HIKERS(4) <Trail talk> Own:N0CALL WXNET(12) +',
    '<Weather reports> Own:N1CALL O:MINE(3) No Description',
    'N:HIKERS 5 Messages Sent',
    '> ? HIKERS',
    '4 Members In HIKERS',
    'Member Of HOTG(57)',
    'EMPTY(0) <> +',
    'Also: HIKERS(5) ABC(2) O:XYZ(1), O: WXNET(12)',
  );
  // The messages go in newest first, since replyRuns sorts them by time itself. HIKERS keeps 4
  // members although the "Also:" line says 5, because an entry with a description keeps its count;
  // WXNET still becomes owned through that line.
  expect(latestDirectory(messages.toReversed())).toEqual({
    at: 2,
    groups: [
      { name: 'ABC', members: 2, description: null, owner: null, owned: false },
      { name: 'EMPTY', members: 0, description: null, owner: null, owned: false },
      { name: 'HIKERS', members: 4, description: 'Trail talk', owner: 'N0CALL', owned: false },
      { name: 'MINE', members: 3, description: null, owner: null, owned: true },
      { name: 'WXNET', members: 12, description: 'Weather reports', owner: 'N1CALL', owned: true },
      { name: 'XYZ', members: 1, description: null, owner: null, owned: true },
    ],
  });
});

test('no answer yet, and a refused question, give no directory', () => {
  expect(latestDirectory(conversation('HIKERS(4)', '> D'))).toBeNull();
  expect(latestDirectory(conversation('> D', 'HIKERS(4)', '** Active Groups Query Disabled **'))).toBeNull();
});

test('a question that nobody answers takes nothing away', () => {
  // The "D" at 5 gets only an "N:" line, which is no part of a directory, so the one asked for at
  // 0 stands. The "L" at 4 gets no roll, so the one from 2 stands.
  const messages = conversation(
    '> D',
    'HIKERS(4)',
    '> L',
    'Member Of HIKERS(4)',
    '> L',
    '> D',
    'N:HIKERS 3 Messages Sent',
  );
  expect(latestDirectory(messages)).toMatchObject({ at: 0, groups: [{ name: 'HIKERS' }] });
  expect(latestMyGroups(messages)).toMatchObject({ at: 2, groups: [{ name: 'HIKERS' }] });
});

test('the roll is as old as its question', () => {
  // The command is matched despite its case and trailing blank. The roll keeps the server's order,
  // with HOTG before HIKERS.
  const roll = latestMyGroups(conversation('> l ', 'N:HOTG Now Monitoring', 'Member Of HOTG(57) O: HIKERS(4)'));
  expect(roll).toEqual({
    at: 0,
    groups: [
      { name: 'HOTG', members: 57, owned: false },
      { name: 'HIKERS', members: 4, owned: true },
    ],
  });
});

test('answers about one group', () => {
  expect(parseMemberCount(' 12 members in hikers')).toEqual({ group: 'HIKERS', members: 12 });
  expect(parseGroupEntry('HIKERS(4) <Trail talk>')).toMatchObject({ name: 'HIKERS', description: 'Trail talk' });
  // Two groups, no blank after the count, and a name in lower case: none of these passes as a
  // single entry.
  for (const text of ['HIKERS(4) ABC(2)', 'HIKERS(4)Trail', 'hikers(4)']) expect(parseGroupEntry(text)).toBeNull();
});
