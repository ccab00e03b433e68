/*
 * Checks how the subject of an answer gets its prefix and is cut to length.
 */
import { expect, test } from 'vitest';
import { replySubject } from './email-text';

// `Re: ` and 26 letters make 30 characters. In the last row, 4 bytes and nine characters of 3 make
// 31; a tenth would make 34, over the limit of 33.
test.each([
  ['a'.repeat(40), `Re: ${'a'.repeat(26)}`],
  [' RE: Picnic ', 'RE: Picnic'],
  ['明日の移動運用について相談', 'Re: 明日の移動運用につ'],
])('the answer to "%s" is about "%s", which fits beside any address', (subject, reply) =>
  expect(replySubject(subject)).toBe(reply),
);
