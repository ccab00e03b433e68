/*
 * Compares whole documentation addresses: the anchor comes after the query, a slash within the
 * page becomes %2F, and the base passed in stands in for the build's own.
 */
import { expect, test } from 'vitest';
import { docsUrl } from './docs-url';

test.each([
  [
    'messaging#message-templates',
    '/docs/messaging?mtm_campaign=in-app&mtm_source=quilvane&mtm_medium=app&mtm_content=settings%20page&mtm_kwd=v1.2#message-templates',
  ],
  [
    'radio/ble',
    '/docs/radio%2Fble?mtm_campaign=in-app&mtm_source=quilvane&mtm_medium=app&mtm_content=settings%20page&mtm_kwd=v1.2',
  ],
])('the documentation page %s', (page, address) => {
  expect(docsUrl(page, 'settings page', '1.2', 'https://docs.example')).toBe(`https://docs.example${address}`);
});
