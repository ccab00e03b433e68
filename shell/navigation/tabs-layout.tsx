import { Tabs } from 'expo-router/js-tabs';
import { useTheme } from '../../ui/theme';

export function TabsLayout() {
  const { colors } = useTheme();
  return (
    <Tabs
      screenOptions={{ headerShown: false, sceneStyle: { backgroundColor: colors.bg }, freezeOnBlur: true }}
      tabBar={() => null}
    />
  );
}
