/*
 * Drives Touchable through DOM events on a fake clock and checks which handlers run, what it shows
 * and where the focus goes. Each test renders its own tree, fires pointer, click or key events at
 * it and lets time go by with `pass`, since both the pressed look and the long press wait for
 * timers. A click is always fired by hand, because the simulated pointer events bring none along.
 */
import { act, fireEvent, render, screen } from '@testing-library/react';
import { Text, View } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PRESS_DELAY_MS, Touchable } from './touchable';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * `act` has React render what the timers have changed before the next expectation reads the page.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTime(ms));

test('shows the press after its delay, and a long press takes the place of the press', () => {
  const [onPress, onLongPress] = [vi.fn(), vi.fn()];
  render(
    <Touchable role="button" onPress={onPress} onLongPress={onLongPress} delayLongPress={350}>
      {({ pressed }) => <Text>{pressed ? 'down' : 'up'}</Text>}
    </Touchable>,
  );
  const button = screen.getByRole('button');

  fireEvent.pointerDown(button, { isPrimary: true, button: 0 });
  // With a delay of 90 ms, nothing shows at 89 ms and the press shows at 90.
  pass(PRESS_DELAY_MS - 1);
  expect(button.textContent).toBe('up');
  pass(1);
  expect(button.textContent).toBe('down');
  pass(350);
  fireEvent.pointerUp(button);
  // A browser sends a click after a long press too, so `onPress` has to stay at 0 calls even with
  // this one.
  fireEvent.click(button);
  pass(0);
  expect(button.textContent).toBe('up');
  expect([onPress.mock.calls.length, onLongPress.mock.calls.length]).toEqual([0, 1]);
});

test('a finger that lets go over what its long press has opened presses nothing there', () => {
  const [open, block] = [vi.fn(), vi.fn()];
  render(
    <>
      <Touchable role="button" onLongPress={open} />
      <Touchable role="menuitem" onPress={block} />
    </>,
  );
  const finger = { isPrimary: true, button: 0, pointerType: 'touch' };
  fireEvent.pointerDown(screen.getByRole('button'), finger);
  pass(500);
  expect(open).toHaveBeenCalledTimes(1);
  fireEvent.pointerUp(screen.getByRole('button'), finger);
  // The finger went down on the button, but its click lands on the item. Only that one click is
  // swallowed: the next, a press of its own, counts.
  fireEvent.click(screen.getByRole('menuitem'));
  expect(block).not.toHaveBeenCalled();
  fireEvent.click(screen.getByRole('menuitem'));
  expect(block).toHaveBeenCalledTimes(1);
});

test('the second click of a double one chooses nothing on the page that the first has opened', () => {
  const choose = vi.fn();
  const { rerender } = render(<Touchable role="button" />);
  // `detail` is the browser's count of clicks in quick succession.
  fireEvent.click(screen.getByRole('button'), { detail: 1 });
  pass(1);
  // The new key makes React mount a fresh Touchable instead of updating the one that was clicked,
  // as a change of page would.
  rerender(<Touchable key="page" role="radio" onPress={choose} />);
  const radio = screen.getByRole('radio');
  fireEvent.click(radio, { detail: 2 });
  expect(choose).not.toHaveBeenCalled();
  // Only the second click of the run is lost; the third already chooses.
  fireEvent.click(radio, { detail: 3 });
  expect(choose).toHaveBeenCalledTimes(1);
  // What is there already may be clicked as quickly as anybody likes.
  pass(1);
  fireEvent.click(radio, { detail: 1 });
  fireEvent.click(radio, { detail: 2 });
  expect(choose).toHaveBeenCalledTimes(3);
});

test('a right click does what a long press does, and Enter and Space press', () => {
  const [onPress, onLongPress] = [vi.fn(), vi.fn()];
  render(<Touchable role="button" onPress={onPress} onLongPress={onLongPress} />);
  const button = screen.getByRole('button');
  // `fireEvent` returns false once a handler has called `preventDefault`.
  expect(fireEvent.contextMenu(button)).toBe(false); // the browser's own menu stays away
  expect(onLongPress).toHaveBeenCalledTimes(1);
  fireEvent.keyDown(button, { key: 'Enter' });
  fireEvent.keyDown(button, { key: ' ' });
  // A key held down repeats, and that must not press again: Enter and the first Space make the 2
  // calls.
  fireEvent.keyDown(button, { key: ' ', repeat: true });
  expect(onPress).toHaveBeenCalledTimes(2);
});

test('a button without a word on it has its name appear under a mouse', () => {
  const names = [<Text key="sign">+ 3</Text>, <Text key="word">Zoom in</Text>].map((face) => {
    const { unmount } = render(
      <Touchable role="button" aria-label="Zoom in">
        {face}
      </Touchable>,
    );
    const button = screen.getByRole('button');
    fireEvent.pointerMove(button);
    const { title } = button;
    // Without this, the second round would find two buttons and `getByRole` would throw.
    unmount();
    return title;
  });
  expect(names).toEqual(['Zoom in', '']);
});

test('a window whose first click is a right one has nothing to complain of', () => {
  // Set before the render, so that a warning from mounting counts as well.
  const complain = vi.spyOn(console, 'warn');
  render(<Touchable role="button" onLongPress={() => {}} />);
  const button = screen.getByRole('button');
  fireEvent.mouseDown(button, { button: 2, buttons: 2 });
  fireEvent.mouseUp(button, { button: 2 });
  expect(complain).not.toHaveBeenCalled();
});

test('a control inside a row has its press to itself, also while it is disabled', () => {
  const [row, star] = [vi.fn(), vi.fn()];
  const inRow = (disabled: boolean) => (
    <Touchable role="button" aria-label="row" onPress={row}>
      {({ pressed }) => (
        <>
          <Text>{pressed ? 'row down' : 'row up'}</Text>
          <Touchable role="button" aria-label="star" disabled={disabled} onPress={star} />
        </>
      )}
    </Touchable>
  );
  const { rerender } = render(inRow(false));
  const inner = screen.getByLabelText('star');
  fireEvent.pointerDown(inner, { isPrimary: true, button: 0 });
  pass(PRESS_DELAY_MS);
  expect(screen.getByText('row up')).toBeTruthy();
  fireEvent.click(inner);
  // Disabled, the star takes neither click nor Enter, yet the row must not get them in its place:
  // its count stays 0, and the star's stays at the 1 from before.
  rerender(inRow(true));
  fireEvent.click(inner);
  fireEvent.keyDown(inner, { key: 'Enter' });
  expect([row.mock.calls.length, star.mock.calls.length]).toEqual([0, 1]);
});

test('arrow keys lead through a menu and round its ends, past what is disabled', () => {
  render(
    <View role="menu">
      {['Mute', 'Archive', 'Delete'].map((label) => (
        <Touchable key={label} role="menuitem" aria-label={label} disabled={label === 'Archive'} />
      ))}
    </View>,
  );
  screen.getByLabelText('Mute').focus();
  // Each key goes to whatever the one before has focused: down from Mute skips Archive to Delete,
  // down again wraps to Mute, up wraps back to Delete.
  const focused = ['ArrowDown', 'ArrowDown', 'ArrowUp'].map((key) => {
    fireEvent.keyDown(document.activeElement!, { key });
    return document.activeElement?.getAttribute('aria-label');
  });
  expect(focused).toEqual(['Delete', 'Mute', 'Delete']);
});
