/*
 * Checks what sharing a file from a page comes to when the browser's share call rejects: given up
 * quietly, or turned into a download.
 */
import { expect, test, vi } from 'vitest';
import { outsideFiles } from '.';

test('a file that the browser refuses to share, such as a backup that took long to make, becomes a download', async () => {
  const saved = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  let refusal = 'AbortError';
  // Reads the variable at each call, so one file meets both refusals in turn.
  const share = () => Promise.reject(new DOMException('', refusal));
  vi.stubGlobal('navigator', { canShare: () => true, share });
  const file = await outsideFiles.writeForSharing('backup.json', '{}');
  const kind = { mimeType: 'application/json', uti: '' };
  expect([await file.share(kind, 'Backup'), saved.mock.calls.length]).toEqual(['dismissed', 0]);
  refusal = 'NotAllowedError';
  expect([await file.share(kind, 'Backup'), saved.mock.calls.length]).toEqual(['downloaded', 1]);
});
