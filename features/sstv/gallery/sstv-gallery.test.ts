/*
 * Checks the rules of the gallery: reading it from storage, limiting its age and number, grouping,
 * naming and sweeping stray files, along with finding a callsign in Morse text. Rules that depend
 * on the present are given a fixed time, and one helper builds the pictures, so that a case names
 * just what it is about. The last test also writes files through `keptFiles`.
 */
import { expect, test } from 'vitest';
import { DAY_MS } from '../../../foundation/time/durations';
import { keptFiles } from '../../../native/kept-files';
import { callsignFromCw } from '../cw-callsign';
import { sweepPictureFiles } from './gallery-files';
import {
  asGallery,
  byDay,
  daysLeft,
  galleryGroups,
  groupFromKey,
  groupKey,
  inGroup,
  photoName,
  prune,
  recordingId,
  type SstvPicture,
} from './sstv-gallery';

const NOW = new Date(2031, 4, 9, 12).getTime();

/**
 * The picture finishes the moment it starts, so its age follows `startedAt` unless `rest` sets
 * `finishedAt`.
 */
function picture(id: string, startedAt: number, rest: Partial<SstvPicture> = {}): SstvPicture {
  const size = { width: 320, lines: 256, height: 256 };
  const found = { finish: 'complete', fromVis: true, slantPpm: 4 } as const;
  return {
    id,
    uri: `/kept/sstv/${id}`,
    mode: 'Martin 1',
    ...size,
    ...found,
    startedAt,
    finishedAt: startedAt,
    ...rest,
  };
}

// A call after DE is expected to win, even without a space between; without DE the repeated one
// does, and reports such as 5NN are passed over.
test.each([
  ['CQ SSTV DE W1AW W1AW K', 'W1AW'],
  ['w1aw de k1abc k', 'K1ABC'],
  ['VVV DEK1ABC', 'K1ABC'],
  ['DE DE1ABC/P', 'DE1ABC/P'],
  ['DE HB9/W1AW K1ABC K1ABC', 'HB9/W1AW'],
  ['K1ABC W1AW W1AW', 'W1AW'],
  ['DE 5NN 3DA0XY', '3DA0XY'],
  ['5NN TU 73 100W 123AB', undefined],
  ['', undefined],
])('the sender in "%s" is %s', (text, sender) => expect(callsignFromCw(text)).toBe(sender));

test('what was damaged in the stored gallery is left out or put right', () => {
  const whole = picture('1-a.png', 5, { iss: { riseAt: 1, maxElevation: 60 }, cwAfter: 'DE W1AW', savedAt: 9 });
  const stored = [
    { ...whole, extra: true, recording: '' },
    { ...picture('2-b.png', 6), finish: 'lost', sender: 'w1aw/p ', fromVis: 1, iss: { riseAt: 1 }, album: 7 },
    { ...picture('3-c.png', 7), lines: undefined },
    { ...picture('4-d.png', 8), slantPpm: null },
    'picture',
  ];
  // The trip through JSON drops the undefined `lines`. Entries without a needed number and the
  // bare string go; the second one stays, with the fallback for `finish` and without its
  // incomplete pass.
  expect(asGallery(JSON.parse(JSON.stringify(stored)))).toEqual([
    whole,
    { ...picture('2-b.png', 6), finish: 'interrupted', sender: 'W1AW/P', fromVis: false },
  ]);
  expect(asGallery({ pictures: [] })).toEqual([]);
});

test('the gallery keeps 300 pictures for 30 days', () => {
  const fresh = Array.from({ length: 301 }, (_, i) => picture(`${i}`, NOW - i));
  const old = picture('old', NOW, { finishedAt: NOW - 30 * DAY_MS });
  // Picture 300 started earliest and is one too many; `old` ended exactly 30 days ago, when `now <
  // clearsAt` is already false. `removed` keeps the order of the input.
  const { kept, removed } = prune([...fresh.toReversed(), old], NOW);
  expect([kept.length, kept[0]?.id, kept.at(-1)?.id]).toEqual([300, '0', '299']);
  expect(removed.map(({ id }) => id)).toEqual(['300', 'old']);
  // Remainders of 0.5 and 0.96 days round up to 1, and -1 is held at 0.
  expect([29.5, 29.04, 31].map((days) => daysLeft({ finishedAt: NOW - days * DAY_MS }, NOW))).toEqual([1, 1, 0]);
});

test('pictures are shown by pass, by sender and by the day on which they started', () => {
  const midnight = new Date(2031, 4, 9).getTime();
  const pictures = [
    picture('a', midnight - 300_000, { sender: 'W1AW' }),
    picture('b', midnight + 300_000, { iss: { riseAt: 1, maxElevation: 60 } }),
    picture('c', midnight + 1, { sender: 'K1ABC' }),
  ];
  const groups = galleryGroups(pictures);
  expect(groups.map((group) => [groupKey(group), pictures.filter((one) => inGroup(one, group)).length])).toEqual([
    ['all', 3],
    ['iss', 1],
    ['sender:K1ABC', 1],
    ['sender:W1AW', 1],
  ]);
  expect(groups.map((group) => groupFromKey(groupKey(group)))).toEqual(groups);
  expect(['sender:', 'sender:!', 'x', undefined].map((key) => groupFromKey(key).kind)).toEqual(Array(4).fill('all'));
  expect(byDay(pictures).map(({ day, pictures: those }) => [day, those.map(({ id }) => id)])).toEqual([
    [midnight, ['b', 'c']],
    [new Date(2031, 4, 8).getTime(), ['a']],
  ]);
  const saved = { mode: 'PD120', startedAt: new Date(2024, 2, 9, 7, 5).getTime() };
  expect(photoName(saved)).toBe('SSTV PD120 2024-03-09 07.05');
});

test('files that belong to no picture go, unless they may still be written', async () => {
  const [kept, stray, young] = ['1000-kept.PNG', '1000-stray.png', `${NOW - 300_000}-young.png`];
  const files = [kept, recordingId(kept), stray, recordingId(stray), young, 'nameless.png'];
  for (const file of files) await keptFiles.write(`sstv/${file}`, Uint8Array.of(1));
  // The young file carries a time five minutes before `NOW` in its name and stays though no
  // picture claims it; the kept picture also protects its `.wav`.
  await sweepPictureFiles([picture(kept, 1000)], NOW);
  expect(new Set(await keptFiles.list('sstv'))).toEqual(new Set([kept, '1000-kept.wav', young]));
});
