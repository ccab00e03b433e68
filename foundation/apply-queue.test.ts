/*
 * Drives the queue with requests and exclusive jobs that overlap, and records in what order the
 * work is really done.
 */
import { expect, test } from 'vitest';
import { settled } from '../test/driven-time';
import { createApplyQueue } from './apply-queue';

test('carries out the newest of several requests, and every exclusive job in its turn', async () => {
  const done: string[] = [];
  const queue = createApplyQueue(async (request: string) => {
    await settled();
    done.push(request);
    return request;
  });
  // This request must start before the next one is made: a waiting request is compared with the
  // newest number only when its turn comes.
  const answers = [queue('running')];
  await settled();
  answers.push(queue('outdated'));
  // An exclusive job takes no number, so newer requests can't outdate it, and it runs ahead of
  // "newest", which was queued later.
  const job = queue.exclusive(async () => done.push('job'));
  answers.push(queue('outdated too'), queue('newest'));
  expect(await Promise.all(answers)).toEqual(['running', undefined, undefined, 'newest']);
  await job;
  expect(done).toEqual(['running', 'job', 'newest']);
});

test('tells a failure to whoever asked, and goes on', async () => {
  const queue = createApplyQueue(async (request: string) => {
    if (request === 'bad') throw new Error('no');
    return request;
  });
  const bad = queue('bad');
  await expect(bad).rejects.toThrow('no');
  await expect(queue.exclusive(() => Promise.reject(new Error('neither')))).rejects.toThrow('neither');
  expect(await queue('good')).toBe('good');
});
