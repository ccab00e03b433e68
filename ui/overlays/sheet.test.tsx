/*
 * Tries the sheets, the menu, the time picker and the app's own questions through the page, with
 * clicks, keys and touches as a user would make them. Most tests collect what the callbacks report
 * and compare it at the end, so the order of the calls counts as well as their number. The
 * questions aren't rendered by the tests: confirmDialog puts them in the shared list, and the host
 * on the rendered screen draws them.
 */
import { fireEvent, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { renderScreen } from '../../test/render-screen';
import { setAnimations } from '../motion';
import { confirmDialog } from './dialogs';
import { ActionSheet, isSwipeDown, Sheet } from './sheet';
import { TimePickerSheet } from './time-picker-sheet';

// Without motion, sheets and dialogs ask Overlay for no transition, so a test needn't wait for a
// fade.
beforeEach(() => setAnimations(false));

test('a menu closes before its action runs, and Escape closes it alone', () => {
  const said: string[] = [];
  const actions = [{ label: 'Mute', onPress: () => said.push('mute') }];
  renderScreen(<ActionSheet visible title="DL1ABC" actions={actions} onClose={() => said.push('close')} />);
  // The second click of a double one, of which the first has opened the menu.
  fireEvent.click(screen.getByText('Mute'), { detail: 2 });
  fireEvent.click(screen.getByText('Mute'));
  fireEvent.keyDown(screen.getByText('Mute'), { key: 'Escape' });
  // As a phone's back gesture does where nobody has touched the page since the last one.
  document.querySelector('dialog')!.close();
  // The double click's second half left nothing. The plain click gave 'close' and then 'mute',
  // Escape and the dialog's own close one 'close' each. `visible` stays true throughout, so the
  // same menu can be closed again and again.
  expect(said).toEqual(['close', 'mute', 'close', 'close']);
});

test('a sheet keeps its size while a phone’s keyboard covers a part of the page', () => {
  renderScreen(<Sheet visible label="Symbol" onClose={() => {}} />);
  const { maxHeight } = document.querySelector<HTMLElement>('[data-sheet]')!.style;
  vi.stubGlobal('visualViewport', { width: 390, height: 300, scale: 1 });
  fireEvent(window, new Event('resize'));
  // Taken back before the expectation, so that a failure there doesn't leave the small viewport to
  // later tests. The resize has already had its effect on the style.
  vi.unstubAllGlobals();
  expect(document.querySelector<HTMLElement>('[data-sheet]')!.style.maxHeight).toBe(maxHeight);
});

// null stands for no button: the question is left with Escape, which has to count as a no.
test.each([
  ['Delete', true],
  ['Keep', false],
  [null, false],
])('a question answered by %s gives %s', async (button, confirmed) => {
  renderScreen(null);
  // Not awaited yet, since the promise settles only once the dialog is answered.
  const answer = confirmDialog({ title: 'Delete?', body: '', cancelText: 'Keep', confirmText: 'Delete' });
  const dialog = await screen.findByRole('alertdialog');
  if (button) fireEvent.click(screen.getByText(button));
  else fireEvent.keyDown(dialog, { key: 'Escape' });
  await expect(answer).resolves.toBe(confirmed);
  expect(screen.queryByRole('alertdialog')).toBeNull();
});

test('a question that comes after another one has not its button chosen already', async () => {
  renderScreen(null);
  const question = { body: '', cancelText: 'Keep', confirmText: 'Delete', destructive: true };
  const first = confirmDialog({ ...question, title: 'Delete one?' });
  const second = confirmDialog({ ...question, title: 'Delete all?' });
  // findByText fails on two matches, so this also shows that only the newest question is drawn.
  const button = async (label: string) => (await screen.findByText(label)).closest<HTMLElement>('[role=button]')!;
  // A destructive question starts on "Keep". The focus is moved to "Delete" on purpose: if the
  // first question took over the same buttons, the next Enter would confirm it too.
  (await button('Delete')).focus();
  fireEvent.keyDown(document.activeElement!, { key: 'Enter' });
  await expect(second).resolves.toBe(true);
  expect(document.activeElement).toBe(await button('Keep'));
  fireEvent.keyDown(document.activeElement!, { key: 'Enter' });
  await expect(first).resolves.toBe(false);
});

test('a time can be typed or put together from chips; what is no time leaves the last one standing', () => {
  const said: unknown[] = [];
  renderScreen(
    <TimePickerSheet
      visible
      hour12
      title="Remind me at"
      value={0}
      onPick={(minute) => said.push(minute)}
      onClose={() => said.push('close')}
    />,
  );
  // The title names both the sheet and its text field; the selector takes the field.
  const box = screen.getByLabelText<HTMLInputElement>('Remind me at', { selector: 'input' });
  const type = (text: string) => fireEvent.change(box, { target: { value: text } });
  const press = (label: string) => fireEvent.click(screen.getByText(label));

  expect(box.value).toBe('12:00 AM');
  press('PM');
  expect(box.value).toBe('12:00 PM');
  press('7');
  press(':45');
  expect(box.value).toBe('7:45 PM');
  type('6:2');
  press('Done');
  type('6:20');
  press('Done');
  // "7" in the PM half is hour 19, so "6:2", which is no time, still hands over 19:45, or 1185.
  // "6:20" then gives 380.
  expect(said).toEqual([19 * 60 + 45, 'close', 6 * 60 + 20, 'close']);
});

test('a finger that leads a tall sheet back to its top doesn’t close it', () => {
  const close = vi.fn();
  renderScreen(
    <Sheet visible dismissOnSwipeDown onClose={close}>
      <Text>Tiles</Text>
    </Sheet>,
  );
  const tiles = screen.getByText('Tiles');
  const drag = () => {
    for (const [type, y] of [
      ['touchStart', 0],
      ['touchMove', 20],
      ['touchMove', 40],
      ['touchEnd', 40],
    ] as const) {
      // One finger throughout. Its first move, 20 down and 0 across, is already enough for
      // isSwipeDown.
      const touch = { identifier: 1, target: tiles, pageX: 0, pageY: y, clientX: 0, clientY: y };
      fireEvent[type](tiles, { changedTouches: [touch], touches: type === 'touchEnd' ? [] : [touch] });
    }
  };
  // The parent of the text is the sheet's surface, whose scrollTop is read when the touch starts.
  tiles.parentElement!.scrollTop = 50;
  drag();
  expect(close).not.toHaveBeenCalled();
  tiles.parentElement!.scrollTop = 0;
  drag();
  expect(close).toHaveBeenCalledTimes(1);
});

test('only a drag that goes clearly down closes a sheet', () => {
  // 16 isn't more than 16; 17 is more than 1.5 × 11 = 16.5 but not more than 1.5 × 12 = 18; a drag
  // upwards is negative.
  expect([isSwipeDown(0, 16), isSwipeDown(11, 17), isSwipeDown(12, 17), isSwipeDown(0, -40)]).toEqual([
    false,
    true,
    false,
    false,
  ]);
});
