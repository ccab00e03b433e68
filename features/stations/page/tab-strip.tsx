/*
 * Draws the tabs as a strip that scrolls sideways. It holds no state: the caller passes the tabs
 * and the current one, a tap hands the tapped tab back through `onSelect`, and the highlight moves
 * only when the caller renders again with a new `current`.
 */
import { ScrollView, Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, makeStyles, Touchable } from '../../../ui';
import type { StationTab } from './station-tabs';

interface StationTabsProps {
  readonly tabs: readonly StationTab[];
  readonly current: StationTab;
  readonly onSelect: (tab: StationTab) => void;
}

/** The tabs of a station's or object's page. */
export function StationTabs({ tabs, current, onSelect }: StationTabsProps) {
  const styles = useStyles();
  const t = useT();
  return (
    <ScrollView
      horizontal
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      role="tablist"
      style={styles.strip}
      contentContainerStyle={styles.tabs}
    >
      {tabs.map((tab) => (
        <Touchable
          key={tab}
          role="tab"
          aria-selected={tab === current}
          scaleTo={1}
          onPress={() => onSelect(tab)}
          style={[styles.tab, tab === current && styles.current]}
        >
          <Text numberOfLines={1} style={[styles.label, tab === current && styles.currentLabel]}>
            {t(`station.tab.${tab}`)}
          </Text>
        </Touchable>
      ))}
    </ScrollView>
  );
}

/**
 * Zero grow and shrink keep the strip as high as its tabs, where a ScrollView would otherwise take
 * a share of the column. Each tab carries a bottom border of 2, transparent until it is current,
 * so that choosing a tab changes colours and shifts no label.
 */
const useStyles = makeStyles(({ colors }) => ({
  strip: { flexGrow: 0, flexShrink: 0, borderBottomWidth: 1, borderBottomColor: colors.dividerSoft },
  tabs: { paddingHorizontal: 10 },
  tab: {
    minHeight: 42,
    justifyContent: 'center',
    paddingHorizontal: 11,
    borderBottomWidth: 2,
    borderBottomColor: 'transparent',
  },
  current: { borderBottomColor: colors.brand500 },
  label: { fontFamily: fonts.bodySemi, fontSize: 13, color: colors.neutral700 },
  currentLabel: { color: colors.text },
}));
