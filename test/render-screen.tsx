/*
 * Mounts content for a test inside the theme, language, safe area and station providers, with a
 * station whose devices do nothing.
 */
import { render } from '@testing-library/react';
import type { ReactNode } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import type { StationServices } from '../engine/station';
import { StationContext } from '../engine/use-station';
import { I18nProvider } from '../foundation/locale/i18n-provider';
import { ThemeProvider } from '../ui/theme-provider';
import { stillDevices } from './still-devices';

/**
 * SafeAreaProvider holds back its children until it knows the insets; given at the start, they let
 * the content appear in the first render.
 */
const METRICS = { frame: { x: 0, y: 0, width: 400, height: 800 }, insets: { top: 0, right: 0, bottom: 0, left: 0 } };

/** Renders a screen, or a piece of one, with everything that the root layout puts around it. */
export function renderScreen(content: ReactNode) {
  // As a `wrapper` the providers also stay around the content when the test calls `rerender`.
  return render(content, {
    wrapper: ({ children }) => (
      <ThemeProvider>
        <I18nProvider>
          <SafeAreaProvider initialMetrics={METRICS}>
            <StationContext value={stillDevices as unknown as StationServices}>{children}</StationContext>
          </SafeAreaProvider>
        </I18nProvider>
      </ThemeProvider>
    ),
  });
}
