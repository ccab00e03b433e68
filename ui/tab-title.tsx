import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useNarrowWindow, useShortWindow } from './screen-hooks';
import { makeStyles, space, useTheme } from './theme';

/** What a tab's header takes on short windows instead of its own. */
export const SHORT_HEADER = { paddingTop: space[1], paddingBottom: space[1] } as const;
export const SHORT_TITLE_SIZE = 20;

interface TabTitleProps {
  readonly title: string;
  /** A line under the title, beside it on short windows. */
  readonly meta?: ReactNode;
}

export function TabTitle({ title, meta }: TabTitleProps) {
  const { type } = useTheme();
  const styles = useStyles();
  const short = useShortWindow();
  const narrow = useNarrowWindow();
  return (
    <View style={[styles.block, short && styles.short]}>
      <Text
        role="heading"
        aria-level={1}
        numberOfLines={short ? 1 : undefined}
        style={[type.screenTitle, (short || narrow) && styles.smallTitle]}
      >
        {title}
      </Text>
      {short && meta ? <View style={styles.shortMeta}>{meta}</View> : meta}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  block: { flex: 1, minWidth: 0 },
  short: { flexDirection: 'row', alignItems: 'baseline', gap: 12 },
  smallTitle: { fontSize: SHORT_TITLE_SIZE, flexShrink: 1 },
  shortMeta: { flexShrink: 1 },
}));
