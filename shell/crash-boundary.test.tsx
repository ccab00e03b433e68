/*
 * Lets a component fail inside the boundary, then checks the notice, the queued report and the
 * fresh start.
 */
import { fireEvent, screen } from '@testing-library/react';
import { useState } from 'react';
import { Text } from 'react-native';
import { expect, test, vi } from 'vitest';
import { queuedCrashes } from '../foundation/reports/crash-reports';
import { renderScreen } from '../test/render-screen';
import { CrashBoundary } from './crash-boundary';

/**
 * Kept outside the component so that it outlives a mount: the first counter begins at 10, the next
 * at 20.
 */
let tries = 0;

/** Counts on from a number of its own, and breaks with the first press. */
function Counter() {
  const [count, setCount] = useState(() => ++tries * 10);
  // The press makes 10 into 11 and this throws during drawing. A boundary would not catch an error
  // from the press handler itself.
  if (count % 10 === 1) throw new RangeError('11 is too many');
  return <Text onPress={() => setCount(count + 1)}>{count}</Text>;
}

test('what fails while it is drawn is reported, and a new try begins without what it held', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  renderScreen(
    <CrashBoundary area="counter">
      <Counter />
    </CrashBoundary>,
  );
  fireEvent.click(screen.getByText('10'));
  screen.getByText('RangeError: 11 is too many');
  expect(queuedCrashes()).toMatchObject([{ kind: 'boundary', context: { area: 'counter' } }]);

  fireEvent.click(screen.getByRole('button', { name: 'Try again' }));
  screen.getByText('20');
});
