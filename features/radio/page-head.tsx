import type { ReactNode } from 'react';
import { type StyleProp, Text, type TextStyle, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BackButton, makeStyles, useShared, useWordsRoom } from '../../ui';
import { ConnectionStatus, PageConnectionStatus } from './connection-status';

export interface PageHeadProps {
  readonly title: string;
  readonly subtitle?: string;
  readonly subtitleStyle?: StyleProp<TextStyle>;
  /** Absent over a list that stands beside a page. */
  readonly onBack?: () => void;
  /** It leads to another part of the same page. */
  readonly backWithin?: boolean;
  /** The page takes the whole width, and its head with it. */
  readonly wide?: boolean;
  /** Before the state of the links. */
  readonly children?: ReactNode;
}

/** The head of a page that shows whether the station is on the air. */
export function PageHead({
  title,
  subtitle,
  subtitleStyle,
  onBack,
  backWithin,
  wide = false,
  children,
}: PageHeadProps) {
  const shared = useShared();
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  return (
    <View style={[styles.header, !wide && shared.column, { paddingTop: insets.top + 8 }]}>
      {onBack && <BackButton withinPage={backWithin} onPress={onBack} />}
      <View style={useWordsRoom(70)}>
        <Text role="heading" aria-level={1} numberOfLines={1} style={onBack ? styles.title : styles.paneTitle}>
          {title}
        </Text>
        {subtitle ? (
          <Text numberOfLines={1} style={[styles.subtitle, subtitleStyle]}>
            {subtitle}
          </Text>
        ) : null}
      </View>
      {children}
      {onBack && !backWithin ? <PageConnectionStatus /> : <ConnectionStatus />}
    </View>
  );
}

const useStyles = makeStyles(({ type }) => ({
  header: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: 10,
    minHeight: 56,
    paddingHorizontal: 18,
    paddingBottom: 8,
  },
  title: type.navTitle,
  paneTitle: type.screenTitle,
  subtitle: type.caption,
}));
