/*
 * Renders the file page for given route parameters and checks the text preview, the gone message
 * and the notices after saving. The records come from a published list in open, whereas the bytes
 * come from stored, so a test can take the bytes away and leave the record standing. Timers are
 * faked because notices go away with time.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Published } from '../../seam/service';
import { showConfigured } from '../../test/configured-station';
import { receivedFile, sentFile } from '../../test/radio-files';
import { place } from '../../test/screen-router';
import { pass, press } from '../../test/use-screen';
import { setAnimations } from '../../ui/motion';
import { FileViewScreen } from './file-view-screen';
import type { ShownRadioFiles } from './transfers/radio-files-service';

/** What lies at every address; null when it has gone. */
const stored = vi.hoisted(() => ({ bytes: null as Uint8Array | null }));
// The bytes are looked up at each fetch, so a change to stored.bytes counts from the next one on.
vi.mock('../../native/kept-files', () => ({ keptFiles: { fetch: async () => stored.bytes } }));
vi.mock('../../native/outside-files', () => import('../../test/outside-files'));

beforeEach(() => {
  setAnimations(false);
  vi.useFakeTimers();
  // 65 is the letter A, one byte for one character, so the length of the shown text equals the
  // bytes decoded. The count is one above the preview limit of 200,000.
  stored.bytes = new Uint8Array(200_001).fill(65);
});
afterEach(() => void vi.useRealTimers());

async function open(params: Record<string, string>) {
  place.params = params;
  const text = { name: 'log.txt', mimeType: 'text/plain', size: 200_001 };
  // File b has the same bytes stored but a recorded size of 200,000, which shows that the note
  // about a cut text goes by the record.
  const saved = {
    alwaysAccept: [],
    received: [receivedFile('Q1ABC', { id: 'a', ...text }), receivedFile('Q1ABC', { id: 'b', ...text, size: 200_000 })],
    sent: [sentFile(null, { id: 'c', ...text })],
  };
  const shown = new Published<ShownRadioFiles>({ radio: null, transfers: [], saved });
  showConfigured(<FileViewScreen />, {}, {}, { radioFiles: { shown, address: async (key) => `/${key}` } });
  // Lets the address and the bytes arrive and the text render before a test looks.
  await act(async () => {});
}

// In the last row the id exists among the received files, but sent: '1' looks among the sent ones,
// where it isn't found.
test.each([
  [{ id: 'a' }, /^From Q1ABC · /, 1],
  [{ id: 'b' }, /^From Q1ABC · /, 0],
  [{ id: 'c', sent: '1' }, /^To everyone · /, 1],
  [{ id: 'a', sent: '1' }, 'This file is no longer on this device.', 0],
])('%o shows its start, and says when there is more', async (params, words, cut) => {
  await open(params);
  expect(screen.getByText(words)).toBeTruthy();
  expect(screen.queryAllByText(/^Only the start is shown/)).toHaveLength(cut);
  const text = screen.queryByText(/^A+$/)?.textContent;
  expect(text?.length).toBe(words instanceof RegExp ? 200_000 : undefined);
});

test('a success passes by itself, a failure stays until it is read', async () => {
  await open({ id: 'a' });
  const told = () => screen.queryByRole('alert')?.getAttribute('aria-label');
  await press('Save to a folder');
  expect(told()).toBe('Saved. log.txt');
  await pass(2400);
  expect(told()).toBeUndefined();

  // The record and its address remain, so the page still offers the button and the fetch is what
  // finds nothing.
  stored.bytes = null;
  await press('Save to a folder');
  await pass(60_000);
  expect(told()).toBe('This file is no longer on this device.');
  fireEvent.click(screen.getByRole('alert'));
  expect(told()).toBeUndefined();
});
