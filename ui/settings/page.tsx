import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { BackButton, goBack } from '../back-button';
import { useNarrowWindow } from '../screen-hooks';
import { SHORT_TITLE_SIZE, useTitleRoom } from '../tab-title';
import { useTheme } from '../theme';
import { useShared } from './shared';

interface SettingsPageProps {
  readonly title: string;
  /** At the far end of the header. */
  readonly right?: ReactNode;
  readonly back?: boolean;
  readonly onBack?: () => void;
  /** The page takes the whole width, and its header with it. */
  readonly wide?: boolean;
  /** Mostly a ScrollView or list with the styles `list` and `listContent` of `useShared`. */
  readonly children?: ReactNode;
}

/** The frame of every settings-like page: a back button, a large title, and the page's own list. */
export function SettingsPage({
  title,
  right,
  back = true,
  onBack = goBack,
  wide = false,
  children,
}: SettingsPageProps) {
  const shared = useShared();
  const { type } = useTheme();
  const insets = useSafeAreaInsets();
  const narrow = useNarrowWindow();
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <View style={[shared.pageHeader, wide && styles.wide]}>
        {back && <BackButton onPress={onBack} />}
        <Text
          role="heading"
          aria-level={1}
          style={[type.screenTitle, shared.rowText, narrow && styles.smallTitle, useTitleRoom()]}
        >
          {title}
        </Text>
        {right}
      </View>
      {children}
    </View>
  );
}

/** In place of a page's rows, when there is nothing that they could set. */
export function NothingToSet({ why }: { readonly why: string }) {
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={shared.listContent}>
      <View style={shared.block}>
        <Text style={type.secondary}>{why}</Text>
      </View>
    </View>
  );
}

const styles = {
  wide: { maxWidth: '100%' },
  smallTitle: { fontSize: SHORT_TITLE_SIZE },
} as const;
