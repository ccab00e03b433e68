/*
 * Gives the navigator one set of options and one layout for its screens, so that each is wrapped
 * in a StackedScreen that follows its focus.
 */
import { Stack } from 'expo-router';
import type { ReactNode } from 'react';
import { FocusPlace } from '../native/focus-place';
import { useMotion } from '../ui/motion';
import { useScreenFocused } from '../ui/screen-hooks';
import { useTheme } from '../ui/theme';

/** All screens: the tabs at the bottom, everything else over them. */
export function ScreenStack() {
  const { colors } = useTheme();
  const motion = useMotion();
  return (
    <Stack
      screenLayout={({ children }) => <StackedScreen>{children}</StackedScreen>}
      screenOptions={({ route }) => ({
        headerShown: false,
        contentStyle: { backgroundColor: colors.bg },
        animation: motion ? 'default' : 'none',
        presentation: route.name === 'compose' ? 'modal' : undefined,
      })}
    />
  );
}

/**
 * A component of its own because useScreenFocused is a hook: called within the screen's layout, it
 * answers for that screen.
 */
function StackedScreen({ children }: { readonly children: ReactNode }) {
  return <FocusPlace inFront={useScreenFocused()}>{children}</FocusPlace>;
}
