import { act, fireEvent, screen, within } from '@testing-library/react';
import { vi } from 'vitest';

// What a person does with a screen, and what comes of it at once.

export function press(name: string | RegExp, role = 'button', inside = document.body): Promise<void> {
  return act(async () => void fireEvent.click(within(inside).getByRole(role, { name })));
}

export function typeInto(name: string, value: string): Promise<void> {
  return act(async () => void fireEvent.change(screen.getByRole('textbox', { name }), { target: { value } }));
}

/** For tests that hold the clock with `vi.useFakeTimers()`. */
export async function pass(ms: number): Promise<void> {
  await act(() => vi.advanceTimersByTimeAsync(ms));
}
