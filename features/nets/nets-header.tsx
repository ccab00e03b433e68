import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BackButton, goBack, makeStyles, useSplitLayout } from '../../ui';
import { ConnectionStatus } from '../radio/connection-status';

export interface NetsHeaderProps {
  readonly title: string;
  readonly subtitle?: string;
  /** It stands over the list beside a page. */
  readonly pane?: boolean;
  /** Before the state of the links. */
  readonly children?: ReactNode;
}

/** The head of every page about nets and groups. */
export function NetsHeader({ title, subtitle, pane = false, children }: NetsHeaderProps) {
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  // A wide window shows the links beside all its pages.
  const split = useSplitLayout();
  return (
    <View style={[styles.header, { paddingTop: insets.top + 8 }]}>
      {!pane && <BackButton onPress={goBack} />}
      <View style={styles.titles}>
        <Text role="heading" aria-level={1} numberOfLines={1} style={pane ? styles.paneTitle : styles.title}>
          {title}
        </Text>
        {subtitle ? (
          <Text numberOfLines={1} style={styles.subtitle}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      {children}
      {!split && <ConnectionStatus />}
    </View>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 14,
    minHeight: 56,
    paddingHorizontal: 18,
    paddingBottom: 8,
  },
  titles: { flex: 1, minWidth: 0 },
  title: type.navTitle,
  paneTitle: type.screenTitle,
  subtitle: { ...type.caption, color: colors.neutral600 },
}));
