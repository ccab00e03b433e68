/*
 * Fakes the page's height, fires resize events and reads what the hook then returns.
 */
import { fireEvent, renderHook } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { useWindowHeight } from '.';

test('a window that a keyboard pushes together is as high as before, until nobody types', () => {
  // With a mouse first, 280 would count as a real resize.
  vi.spyOn(window, 'matchMedia').mockReturnValue({ matches: false } as MediaQueryList);
  const page = vi.spyOn(document.documentElement, 'clientHeight', 'get');
  const { result } = renderHook(useWindowHeight);
  const resize = (height: number) => {
    page.mockReturnValue(height);
    fireEvent(window, new Event('resize'));
    return result.current;
  };
  expect(resize(640)).toBe(640);
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  expect(resize(280)).toBe(640);
  // Without its focused field the page has no active input, so 270 replaces 640.
  field.remove();
  expect(resize(270)).toBe(270);
});
