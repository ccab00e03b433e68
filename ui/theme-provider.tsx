import { type ReactNode, useEffect, useSyncExternalStore } from 'react';
import { useColorScheme } from 'react-native';
import { detached } from '../foundation/detached';
import { getLanguage, labelCase, subscribeLanguage } from '../foundation/locale/language';
import { getThemeMode, subscribeThemeMode } from '../foundation/theme-mode';
import { contrast } from '../native/contrast';
import { look } from '../native/look';
import { DialogHost } from './overlays/dialog-host';
import { CLEAR_THEMES, resolveScheme, type Scheme, THEMES, ThemeContext, useTheme, useThemeOf } from './theme';

/** Gives everything below it one of the themes. It stands outermost, so it listens to the language itself. */
export function ThemeProvider({ children }: { readonly children?: ReactNode }) {
  const mode = useSyncExternalStore(subscribeThemeMode, getThemeMode, getThemeMode);
  const system = useColorScheme() === 'dark' ? 'dark' : 'light';
  const language = useSyncExternalStore(subscribeLanguage, getLanguage, getLanguage);
  const clear = useSyncExternalStore(contrast.watch, contrast.wantsMore, contrast.wantsMore);
  const theme = (clear ? CLEAR_THEMES : THEMES)[resolveScheme(mode, system)][labelCase(language)];

  return (
    <ThemeContext value={theme}>
      {children}
      <DialogHost />
    </ThemeContext>
  );
}

/** Colours the window around the screens. Not for a station that runs without one: Android would refuse. */
export function WindowColours(): null {
  const { scheme, colors } = useTheme();
  useEffect(() => {
    const window = {
      scheme,
      background: colors.bg,
      accent: colors.brand500,
      muted: colors.neutral400,
      placeholder: colors.neutral600,
      hover: colors.dividerSoft,
    };
    detached('theme.window', look.dressWindow(window));
  }, [scheme, colors]);
  return null;
}

/** Forces a scheme on a part of the screen: controls over a dark map stay dark while the app is light. */
export function SchemeProvider({ scheme, children }: { readonly scheme: Scheme; readonly children?: ReactNode }) {
  return <ThemeContext value={useThemeOf(scheme)}>{children}</ThemeContext>;
}
