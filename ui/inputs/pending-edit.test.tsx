/*
 * Checks when typed text is saved and when it is given up. The first three tests mount a real
 * field and act on it through typing, blur, a new stored value and unmounting. The last two drive
 * the tracker directly, the second with a queue in place of saving at once.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { CommitTextInput, trackPendingEdit } from './pending-edit';

function field(stored: string) {
  const commit = vi.fn();
  const view = render(<CommitTextInput stored={stored} onCommit={commit} />);
  const type = (text: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value: text } });
  const change = (next: string) => view.rerender(<CommitTextInput stored={next} onCommit={commit} />);
  return { commit, type, change, leave: view.unmount };
}

test('saves once when the field is left, and not again when the screen is', () => {
  const { commit, type, leave } = field('old');
  type('new');
  fireEvent.blur(screen.getByRole('textbox'));
  leave();
  expect(commit.mock.calls).toEqual([['new']]);
});

test('saves what was typed when the screen is left first', () => {
  const { commit, type, leave } = field('old');
  type('new');
  leave();
  expect(commit.mock.calls).toEqual([['new']]);
});

// The new value differs from the typed text, so the field is mounted anew to show it, and the
// pending edit is dropped before the unmount could save it.
test('a value from elsewhere shows, and what was typed meanwhile is not saved over it', () => {
  const { commit, type, change, leave } = field('old');
  type('typed');
  change('from another device');
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('from another device');
  leave();
  expect(commit).not.toHaveBeenCalled();
});

// With nothing pending, `leave` is silent but `commit` still calls the owner with false. The
// dropped edit adds no call, and the last one gives true.
test('an edit is left only while it is pending, and committed always', () => {
  const owner = vi.fn();
  const edit = trackPendingEdit(owner);
  edit.leave();
  edit.commit();
  edit.edited();
  edit.drop();
  edit.leave();
  edit.edited();
  edit.leave();
  expect(owner.mock.calls).toEqual([[false], [true]]);
});

// Each round queues two saves, one from `commit` and one from `leave`. Dropping or typing on makes
// both stale; in the last round the first save clears the edit, so the second finds nothing.
test('an edit that has to wait is saved once, and not while it is typed on or when it was dropped', () => {
  const owner = vi.fn();
  const waiting: (() => void)[] = [];
  const edit = trackPendingEdit(owner, (save) => waiting.push(save));
  const typeAndLeave = () => {
    edit.edited();
    edit.commit();
    edit.leave();
  };
  typeAndLeave();
  edit.drop();
  for (const save of waiting.splice(0)) save();
  expect(owner).not.toHaveBeenCalled();
  typeAndLeave();
  edit.edited();
  for (const save of waiting.splice(0)) save();
  expect(owner).not.toHaveBeenCalled();
  typeAndLeave();
  for (const save of waiting) save();
  expect(owner).toHaveBeenCalledTimes(1);
});
