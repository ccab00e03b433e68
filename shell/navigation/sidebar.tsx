import { usePathname } from 'expo-router';
import { ScrollView, Text, View } from 'react-native';
import { useT } from '../../foundation/i18n-provider';
import { useShownNavOrder } from '../../ui/shown-nav-order';
import { makeStyles, useTheme } from '../../ui/theme';
import { Touchable } from '../../ui/touchable';
import { collapseSidebar } from '../frame/kept-layout';
import { useOpenPlace } from './open-place';
import { NAV_ITEMS, navHref, navHrefActive } from './places';

export interface SidebarProps {
  readonly width: number;
  readonly collapsed: boolean;
  readonly mayExpand: boolean;
}

export function Sidebar({ width, collapsed, mayExpand }: SidebarProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const order = useShownNavOrder();
  const path = usePathname();
  const open = useOpenPlace();
  return (
    <View role="navigation" style={[styles.sidebar, { width }]}>
      <ScrollView contentContainerStyle={styles.places}>
        {order.map((key) => {
          const item = NAV_ITEMS[key];
          const current = navHrefActive(navHref(item), path);
          const PlaceIcon = item.icon;
          return (
            <Touchable
              key={key}
              role="link"
              aria-label={t(item.label)}
              onPress={() => open(item)}
              style={[styles.place, current && styles.current]}
            >
              <PlaceIcon size={20} color={current ? colors.brand600 : colors.neutral700} />
              {!collapsed && <Text style={styles.label}>{t(item.label)}</Text>}
            </Touchable>
          );
        })}
      </ScrollView>
      {mayExpand && (
        <Touchable role="button" onPress={() => collapseSidebar(!collapsed)} style={styles.place}>
          <Text>{t(collapsed ? 'nav.rail.expand' : 'nav.rail.collapse')}</Text>
        </Touchable>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  sidebar: { borderRightWidth: 1, borderRightColor: colors.dividerSoft, padding: 8 },
  places: { gap: 2 },
  place: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 14, height: 40, borderRadius: 11 },
  current: { backgroundColor: colors.brand100 },
  label: type.body,
}));
