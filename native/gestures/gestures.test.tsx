/*
 * Plays lists of finger steps on a view as pointer events and compares what five gestures, running
 * side by side, say about them, word for word and in order. Time is faked, so a `wait` step moves
 * the clock at once, and holds and double taps don't depend on how fast the test runs.
 */
import { fireEvent, render, screen } from '@testing-library/react';
import { View } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Gesture, GestureDetector } from '.';

const HOLD_MS = 300;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Step = readonly ['down' | 'move' | 'up' | 'cancel', finger: number, x: number] | readonly ['wait', ms: number];

const tap: readonly Step[] = [
  ['down', 1, 50],
  ['up', 1, 50],
];
/**
 * The step to 58 is too short to start a drag, and the one to 70 starts it. Distances count from
 * there, so 95 is told as 25 and not as 45.
 */
const drag: readonly Step[] = [
  ['down', 1, 50],
  ['move', 1, 58],
  ['move', 1, 70],
  ['move', 1, 95],
  ['up', 1, 95],
];

// The two fingers begin 20 apart. With one at 30 the gap is 30, which is ×1.5 about 45; with the
// other at 70 it is 40, which is ×2 about 50. Resting both is no hold. Once one is lifted, the
// move of the other from 30 to 50 only starts a drag, so no distance is told before it is dropped.
test.each<readonly [what: string, steps: readonly Step[], told: readonly string[]]>([
  ['a tap', tap, ['tap']],
  ['two taps', [...tap, ['wait', 200], ...tap], ['tap', 'tap', 'double tap']],
  ['two taps with a long time between them', [...tap, ['wait', 900], ...tap], ['tap', 'tap']],
  ['a drag, which is no tap', drag, ['drag', 'by 25', 'dropped']],
  ['a tap after a drag', [...drag, ...tap], ['drag', 'by 25', 'dropped', 'tap']],
  [
    'a finger that rests before it moves',
    [
      ['down', 1, 50],
      ['wait', HOLD_MS],
      ['move', 1, 55],
      ['up', 1, 55],
    ],
    ['hold', 'held by 5', 'let go'],
  ],
  [
    'two fingers, of which one goes on',
    [
      ['down', 1, 40],
      ['down', 2, 60],
      ['wait', HOLD_MS],
      ['move', 1, 30],
      ['move', 2, 70],
      ['up', 2, 70],
      ['move', 1, 50],
      ['up', 1, 50],
    ],
    ['pinch', '×1.5 about 45', '×2 about 50', 'pinched', 'drag', 'dropped'],
  ],
  [
    'a drag that the browser takes for itself',
    [
      ['down', 1, 50],
      ['move', 1, 70],
      ['cancel', 1, 70],
      ['move', 1, 90],
    ],
    ['drag', 'lost'],
  ],
])('%s', (_what, steps, told) => {
  const heard: string[] = [];
  const say = (text: string) => void heard.push(text);
  // No gesture here waits for another to fail, so a double tap is heard after both of its single
  // taps.
  const gesture = Gesture.Simultaneous(
    Gesture.Pan()
      .onStart(() => say('drag'))
      .onUpdate(({ translationX }) => say(`by ${translationX}`))
      .onEnd((_event, success) => say(success ? 'dropped' : 'lost')),
    Gesture.Pan()
      .activateAfterLongPress(HOLD_MS)
      .onStart(() => say('hold'))
      .onUpdate(({ translationX }) => say(`held by ${translationX}`))
      .onEnd(() => say('let go')),
    Gesture.Pinch()
      .onStart(() => say('pinch'))
      .onUpdate(({ scale, focalX }) => say(`×${scale} about ${focalX}`))
      .onEnd(() => say('pinched')),
    Gesture.Tap().onEnd(() => say('tap')),
    Gesture.Tap()
      .numberOfTaps(2)
      .onEnd(() => say('double tap')),
  );
  render(
    <GestureDetector gesture={gesture}>
      <View role="img" />
    </GestureDetector>,
  );
  const view = screen.getByRole('img');
  for (const [action, value, x = 0] of steps) {
    const pointer = { pointerId: value, clientX: x, clientY: 0 };
    if (action === 'wait') vi.advanceTimersByTime(value);
    else if (action === 'down') fireEvent.pointerDown(view, pointer);
    else if (action === 'move') fireEvent.pointerMove(view, pointer);
    else if (action === 'up') fireEvent.pointerUp(view, pointer);
    else fireEvent.pointerCancel(view, pointer);
  }
  expect(heard).toEqual(told);
});
