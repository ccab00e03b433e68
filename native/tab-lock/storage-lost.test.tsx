/*
 * Checks which error texts count as lost storage.
 */
import { expect, test } from 'vitest';
import { storageLost } from '.';

// 'InvalidStateError: Failed to write to file' matches the pattern for lost storage too, by its
// 'InvalidState'; it gives false because the exclusion for full disks wins.
test.each([
  ['Safari after a long time in the background', 'InvalidStateError: AccessHandle is closed', true],
  ['Firefox after the user has cleared the site’s data', 'InvalidStateError: SyncAccessHandle is closed', true],
  ['Chromium after the same', 'Error: Error code 1: no such table: threads', true],
  ['Safari where the site may keep no more', 'QuotaExceededError: The quota has been exceeded.', false],
  ['Safari on a full disk', 'InvalidStateError: Failed to write to file', false],
  ['the others on a full disk', 'Error: Error code 10: disk I/O error', false],
])('tells whether a reload helps %s', (_, message, lost) => {
  // `storageLost` searches name and message as one text, so the name can stand in the message
  // here.
  expect(storageLost(new Error(message))).toBe(lost);
});
