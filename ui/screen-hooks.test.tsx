/*
 * Checks that useAnnounceAt speaks when the stage changes, not when only the text does.
 */
import { renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { screenReader } from '../native/screen-reader';
import { useAnnounceAt } from './screen-hooks';

test('who writes hears of each further message that the text needs, and not of every letter', () => {
  const said = vi.spyOn(screenReader, 'announce').mockImplementation(() => {});
  const { rerender } = renderHook(({ stage, text }) => useAnnounceAt(stage, text), {
    initialProps: { stage: '', text: '1 left' },
  });
  rerender({ stage: '2', text: '2 messages, 50 left' });
  // Still stage 2, so the new count isn't spoken.
  rerender({ stage: '2', text: '2 messages, 49 left' });
  // The empty stage is silent but is remembered, so reaching stage 2 again speaks the same words a
  // second time.
  rerender({ stage: '', text: '0 left' });
  rerender({ stage: '2', text: '2 messages, 50 left' });
  rerender({ stage: '3', text: '3 messages, 60 left' });
  expect(said.mock.calls.flat()).toEqual(['2 messages, 50 left', '2 messages, 50 left', '3 messages, 60 left']);
});
