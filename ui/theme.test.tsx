/*
 * Checks how a theme is chosen from the mode, the system's scheme, the language and the wish for
 * contrast, and how style sheets follow it. Themes are compared by identity with the entries of
 * `THEMES` and `CLEAR_THEMES`, since sheets are reused for as long as the theme is the same
 * object.
 */
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { afterEach, expect, test, vi } from 'vitest';
import { setLanguage } from '../foundation/locale/language';
import { setThemeMode, subscribeThemeMode } from '../foundation/theme-mode';
import { contrast } from '../native/contrast';
import { CLEAR_THEMES, makeStyles, resolveScheme, THEMES, type Theme, useTheme } from './theme';
import { SchemeProvider, ThemeProvider } from './theme-provider';

// Language and mode live outside React and would carry over into the next test.
afterEach(() => {
  setLanguage('en');
  setThemeMode('system');
});

test('builds a sheet once for each theme, and gives the same one for as long as the theme stays', () => {
  const factory = vi.fn((theme: Theme) => ({ card: { backgroundColor: theme.colors.bg } }));
  const { result, rerender } = renderHook(makeStyles(factory), { wrapper: ThemeProvider });
  const light = result.current;
  rerender();
  expect(result.current).toBe(light);

  act(() => setThemeMode('dark'));
  expect(result.current).not.toBe(light);
  act(() => setThemeMode('light'));
  // The mode was "system" at first and is "light" now, yet both lead to the same theme, so the
  // first sheet comes back.
  expect(result.current).toBe(light);
  // Light, dark and light again take two builds, not three.
  expect(factory).toHaveBeenCalledTimes(2);
});

test('Turkish shows labels as they are written, also where a part of the screen has a scheme of its own', () => {
  const dark = ({ children }: { children: ReactNode }) => (
    <ThemeProvider>
      <SchemeProvider scheme="dark">{children}</SchemeProvider>
    </ThemeProvider>
  );
  const { result } = renderHook(useTheme, { wrapper: dark });
  expect(result.current).toBe(THEMES.dark.uppercase);
  act(() => setLanguage('tr'));
  // The inner provider fixes only the scheme; the letter case still follows the language.
  expect(result.current).toBe(THEMES.dark.none);
  expect(result.current.type.sectionLabel).toMatchObject({ textTransform: 'none' });
});

test('the chosen scheme wins over the system, which any other word follows', () => {
  expect([resolveScheme('dark', 'light'), resolveScheme('system', 'dark')]).toEqual(['dark', 'dark']);
  // Rendered without a provider, the hook falls back to the light theme.
  expect(renderHook(useTheme).result.current).toBe(THEMES.light.uppercase);

  const heard = vi.fn();
  const unsubscribe = subscribeThemeMode(heard);
  setThemeMode('dark');
  // Setting the mode it already has tells nobody, hence the single call expected below.
  setThemeMode('dark');
  unsubscribe();
  expect(heard).toHaveBeenCalledTimes(1);
});

test('whoever asks the system for more contrast gets it at once, also where a part of the screen has its own scheme', () => {
  let wanted = false;
  let tell = () => {};
  vi.spyOn(contrast, 'wantsMore').mockImplementation(() => wanted);
  vi.spyOn(contrast, 'watch').mockImplementation((onChange) => {
    // Keeps the callback with which the provider subscribed, so that the test can report a change
    // itself.
    tell = onChange;
    return () => {};
  });
  const dark = ({ children }: { children: ReactNode }) => (
    <ThemeProvider>
      <SchemeProvider scheme="dark">{children}</SchemeProvider>
    </ThemeProvider>
  );
  const { result } = renderHook(useTheme, { wrapper: dark });
  expect(result.current).toBe(THEMES.dark.uppercase);
  wanted = true;
  // Changing `wanted` alone renders nothing: the provider reads it again when its callback is
  // called.
  act(tell);
  expect(result.current).toBe(CLEAR_THEMES.dark.uppercase);
});
