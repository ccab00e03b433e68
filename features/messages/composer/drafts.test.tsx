/*
 * Types into two conversations, each opened with a freshly loaded copy of the drafts module, then
 * reads both back through further fresh copies, so the text can only have come from the in-memory
 * file.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';

const files = vi.hoisted(() => new Map<string, string>());
vi.mock('../../../native/files', () => ({
  smallFiles: {
    read: (_folder: string, path: string) => files.get(path) ?? null,
    write: (_folder: string, path: string, text: string) => files.set(path, text),
  },
}));

test('what was typed and not sent is there again after a restart', async () => {
  vi.useFakeTimers();
  const openWindow = async (key: string) => {
    // Empties the module cache, so the next import builds its own draft map from the file, as a
    // separate window would.
    vi.resetModules();
    const { useDraft } = await import('./drafts');
    return renderHook(() => useDraft(key)).result;
  };
  const one = await openWindow('one');
  const two = await openWindow('two');
  await act(async () => {
    one.current.write('Half a');
    two.current.write('Sent.');
    vi.runAllTimers();
    one.current.write((text) => `${text} word`);
    two.current.write('');
    vi.runAllTimers();
  });
  vi.useRealTimers();
  expect([(await openWindow('one')).current.text, (await openWindow('two')).current.text]).toEqual(['Half a word', '']);
});
