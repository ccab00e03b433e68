import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BackButton, goBack, useNarrowWindow, useShared, useTheme, useTitleRoom } from '../../ui';

interface ServiceFrameProps {
  readonly title: string;
  readonly subtitle?: string;
  /** The subtitle is where messages go. */
  readonly isAddress?: boolean;
  /** Leads to another part of the page, instead of leaving it. */
  readonly onBack?: () => void;
  /** At the far end of the head. */
  readonly end?: ReactNode;
  readonly children: ReactNode;
}

/** What stands around the page of a service. */
export function ServiceFrame({ title, subtitle, isAddress = false, onBack, end, children }: ServiceFrameProps) {
  const shared = useShared();
  const { type } = useTheme();
  const insets = useSafeAreaInsets();
  const narrow = useNarrowWindow();
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <View style={shared.pageHeader}>
        <BackButton withinPage={onBack !== undefined} onPress={onBack ?? goBack} />
        <View style={[styles.titles, useTitleRoom()]}>
          <Text role="heading" aria-level={1} numberOfLines={2} style={[type.navTitle, narrow && styles.smallTitle]}>
            {title}
          </Text>
          {subtitle !== undefined && <Text style={isAddress ? type.data : type.caption}>{subtitle}</Text>}
        </View>
        {end}
      </View>
      {children}
    </View>
  );
}

const styles = { titles: { flex: 1, minWidth: 0, gap: 2 }, smallTitle: { fontSize: 16 } } as const;
