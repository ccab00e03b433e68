import { useIsFocused } from 'expo-router';
import { Tabs } from 'expo-router/js-tabs';
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { SilentView } from '../../native/silent-view';
import { useScreenFocused, useShortWindow, useSidebarNav } from '../../ui/screen-hooks';
import { useTheme } from '../../ui/theme';
import { EmergencyBanner } from './emergency-banner';
import { AprsTabBar } from './tab-bar';

/** What the navigator calls its screens; a page shows it as the title of its tab. The bar has its own, translated labels. */
const TITLES: Readonly<Record<string, string>> = {
  index: 'Messages',
  map: 'Map',
  stations: 'Stations',
  services: 'Services',
  packets: 'Packets',
  dashboard: 'Dashboard',
};

export function TabsLayout() {
  const { colors } = useTheme();
  const rail = useShortWindow();
  const inFront = useScreenFocused();
  const sidebar = useSidebarNav();
  const navigator = (
    <Tabs
      screenLayout={({ children }) => <Tab>{children}</Tab>}
      screenOptions={({ route }) => ({
        title: TITLES[route.name],
        headerShown: false,
        tabBarPosition: rail ? 'left' : 'bottom',
        sceneStyle: { backgroundColor: colors.bg },
        freezeOnBlur: true,
      })}
      tabBar={({ state, navigation }) =>
        sidebar ? null : <AprsTabBar state={state} navigation={navigation} rail={rail} inFront={inFront} />
      }
    />
  );
  return (
    <View style={{ flex: 1 }}>
      {navigator}
      {rail && !sidebar && <EmergencyBanner />}
    </View>
  );
}

/** On a page the tabs that were open lie behind the one in front, where the keyboard would still reach their buttons. */
function Tab({ children }: { readonly children: ReactNode }) {
  return (
    <SilentView silent={!useIsFocused()} style={{ flex: 1 }}>
      {children}
    </SilentView>
  );
}
