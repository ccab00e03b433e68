/*
 * Checks the short descriptions of browsers and desktop windows, and the rule by which an error is
 * blamed on a browser extension.
 */
import { expect, test } from 'vitest';
import { describeBrowser, describeDesktop, fromABrowserExtension } from './browser-client';

const CHROME = 'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/126.0.0.0';
const IPHONE = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_5 like Mac OS X) AppleWebKit/605.1.15 (KHTML, like Gecko)';

// Edge also names Chrome, and an iPhone also names Mac OS X, so these rows depend on the order of
// the pattern tables. Without "Safari/" and "Version/" only the WebKit number is left.
test.each([
  [`${CHROME} Mobile Safari/537.36`, 'Chrome 126 on Android 14'],
  [`${CHROME} Mobile Safari/537.36 EdgA/125.0`, 'Edge 125 on Android 14'],
  [`${IPHONE} Version/17.5 Mobile/15E148 Safari/604.1`, 'Safari 17 on iOS 17.5'],
  [`${IPHONE} Mobile/15E148`, 'WebKit 605 on iOS 17.5'],
  ['Mozilla/5.0 (X11; Linux x86_64; rv:127.0) Gecko/20100101 Firefox/127.0', 'Firefox 127 on Linux'],
  ['curl', 'an unrecognised browser'],
])('%s', (userAgent, description) => expect(describeBrowser(userAgent)).toBe(description));

test('a window of the desktop host', () => {
  expect(describeDesktop({ version: '1.2.0', os: 'linux' }, CHROME)).toBe('Desktop 1.2.0 on linux (Chrome 126)');
  // Cut to 64 characters: "Desktop " takes 8, then 55 digits and the ellipsis.
  expect(describeDesktop({ version: '1'.repeat(80), os: 'linux' }, CHROME)).toMatch(/^Desktop 1{55}…$/);
});

// Every address in the stack must belong to an extension; a single page address, or no address at
// all, gives false.
test.each([
  ['at run (chrome-extension://abc/inject.js:1:2)\nat MOZ-extension://x/y.js', true],
  ['at run (chrome-extension://abc/inject.js:1:2)\nat http://localhost/entry.js:9', false],
  ['at <anonymous>', false],
])('an error with the stack %j comes from an extension: %s', (stack, isForeign) => {
  expect(fromABrowserExtension('x is undefined', stack)).toBe(isForeign);
});
