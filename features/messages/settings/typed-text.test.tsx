/*
 * Checks that the field keeps showing the last typed text while saves are held back, and that this
 * text is saved last.
 */
import { act, renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { useTypedText } from './typed-text';

test('nothing that is typed quickly is lost to a station that answers slowly', async () => {
  const answers: (() => void)[] = [];
  const saved: string[] = [];
  async function save(text: string) {
    await new Promise<void>((answer) => answers.push(answer));
    saved.push(text);
    field.rerender(text);
  }
  const field = renderHook((stored) => useTypedText('test', stored, save), { initialProps: '' });
  for (const text of ['7', '73', '73!']) act(() => field.result.current[1](text));
  // The first turn answers the save of "7". By then "73!" has replaced the waiting "73", so the
  // second turn answers "73!".
  while (answers.length > 0) {
    expect(field.result.current[0]).toBe('73!');
    await act(async () => answers.shift()!());
  }
  expect([saved.at(-1), field.result.current[0]]).toEqual(['73!', '73!']);
});
