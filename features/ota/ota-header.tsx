import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useT } from '../../foundation/i18n-provider';
import { BackButton, IconSettings, makeStyles, Touchable, useSplitLayout } from '../../ui';
import { CommandVisibilityToggle } from '../messages/command-preview';
import { ConnectionStatus } from '../radio/connection-status';
import { SITE_HOST } from './programme-site';

export interface OtaHeaderProps {
  readonly title?: string;
  readonly subtitle?: string;
  /** Absent for a list that stands beside a page. */
  readonly onBack?: () => void;
  /** It leads to another part of the same page. */
  readonly backWithin?: boolean;
}

/** The head of every page of the on-the-air tab. */
export function OtaHeader({ title, subtitle = SITE_HOST, onBack, backWithin }: OtaHeaderProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const insets = useSafeAreaInsets();
  // A wide window shows the links beside all its pages.
  const split = useSplitLayout();
  return (
    <View style={[styles.header, { paddingTop: insets.top + 8 }]}>
      {onBack && <BackButton withinPage={backWithin} onPress={onBack} />}
      <View style={styles.titles}>
        <Text role="heading" aria-level={1} numberOfLines={1} style={onBack ? styles.title : styles.paneTitle}>
          {title ?? t('ota.title')}
        </Text>
        {subtitle !== '' && (
          <Text numberOfLines={1} style={styles.subtitle}>
            {subtitle}
          </Text>
        )}
      </View>
      <CommandVisibilityToggle />
      <Touchable
        role="button"
        aria-label={t('ota.home.settings')}
        hitSlop={8}
        scaleTo={0.9}
        onPress={() => router.push('/settings/ota')}
      >
        <IconSettings size={20} />
      </Touchable>
      {!split && <ConnectionStatus />}
    </View>
  );
}

const useStyles = makeStyles(({ type }) => ({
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
  subtitle: type.mono,
}));
