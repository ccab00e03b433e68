import { Stack } from 'expo-router';
import { useMotion } from '../ui/motion';
import { useTheme } from '../ui/theme';

/** All screens: the tabs at the bottom, everything else over them. */
export function ScreenStack() {
  const { colors } = useTheme();
  const motion = useMotion();
  return (
    <Stack
      screenOptions={({ route }) => ({
        headerShown: false,
        contentStyle: { backgroundColor: colors.bg },
        animation: motion ? 'default' : 'none',
        presentation: route.name === 'compose' ? 'modal' : undefined,
      })}
    />
  );
}
