/*
 * Checks which parts of a message become links, that no text is lost in cutting it, and that long
 * repetitive texts are cut quickly.
 */
import { expect, test } from 'vitest';
import { splitMessageLinks } from './message-links';

/** The links stand in brackets. */
const marked = (text: string) =>
  splitMessageLinks(text, ['club.example'])
    .map((piece) => (piece.kind === 'link' ? `[${piece.text}>${piece.url}]` : piece.text))
    .join('');

// A link starts only at the beginning, after a space, or after an opening bracket or quote:
// `qth:x.com` and `a,b.com` therefore stay text.
test.each([
  ['', ''],
  ['See aprs.net.', 'See [aprs.net>https://aprs.net].'],
  ['net.de/a,b, and more', '[net.de/a,b>https://net.de/a,b], and more'],
  ['(www.x.y/a_(b))', '([www.x.y/a_(b)>https://www.x.y/a_(b)])'],
  ['on HTTP://X.y/Z ok', 'on [HTTP://X.y/Z>HTTP://X.y/Z] ok'],
  ['WWW.x.y', '[WWW.x.y>https://WWW.x.y]'],
  ['a.b-c.co.uk', '[a.b-c.co.uk>https://a.b-c.co.uk]'],
  ['qth:x.com, a,b.com', 'qth:x.com, a,b.com'],
  ['ends in x.zz or x.com-a or -x.com', 'ends in x.zz or x.com-a or -x.com'],
  ['x.org).', '[x.org>https://x.org]).'],
  ['http:// www... "www."', 'http:// www... "www."'],
  ['Our Club.Example/t/1!', 'Our [Club.Example/t/1>https://Club.Example/t/1]!'],
  ['club.example.zz my.club.example', 'club.example.zz [my.club.example>https://my.club.example]'],
])('finds the links of "%s"', (text, expected) => {
  expect(marked(text)).toBe(expected);
  // Cut again with the default domains: whatever counts as a link, the pieces must join to the
  // very same text.
  const pieces = splitMessageLinks(text);
  expect(pieces.map((piece) => piece.text).join('')).toBe(text);
});

test('no text holds the app up', () => {
  const began = performance.now();
  // `a.` alone becomes 16,000 characters, enough for a search that starts over at each repeat to
  // show. The time limit covers all the parts together.
  for (const part of ['a.', '(a', 'a-', 'www.', 'http://)', '(x.com', ')', "'a.com/"])
    splitMessageLinks(part.repeat(8_000));
  expect(performance.now() - began).toBeLessThan(4000);
});
