import { expect, test } from 'vitest';
import { LastingWrites } from './lasting-writes';

test('what can’t be written waits with all that follows on it, and holds up nothing else', async () => {
  const written: string[] = [];
  const told: string[] = [];
  const refused = new Set(['a1']);
  const writes = new LastingWrites((subject, error) => told.push(`${subject}: ${error}`));
  const add = (text: string) =>
    writes.add(text.charAt(0), async () => {
      if (refused.has(text)) throw `no ${text}`;
      written.push(text);
    });
  for (const text of ['a1', 'b1', 'a2']) add(text);
  await writes.run();
  add('b2');
  await writes.run();
  expect([written, told, writes.areWaiting]).toEqual([['b1', 'b2'], ['a: no a1'], true]);

  refused.clear();
  add('c1');
  await writes.run();
  expect(written).toEqual(['b1', 'b2', 'a1', 'a2', 'c1']);
  expect([told.length, writes.areWaiting]).toEqual([1, false]);
});
