import type { ReactNode } from 'react';
import { type StyleProp, Text, View, type ViewStyle } from 'react-native';
import { look } from '../native/look';
import { BackButton, goBack } from './back-button';
import { useNarrowWindow, useShortWindow, useTextScale } from './screen-hooks';
import { makeStyles, space, useTheme } from './theme';

/** What a tab's header takes on short windows instead of its own. */
export const SHORT_HEADER = { paddingTop: space[1], paddingBottom: space[1] } as const;
export const SHORT_TITLE_SIZE = 20;

const LARGE_TEXT = 1.5;
const MOST_OF_A_ROW = { flexBasis: '70%' } as const;

/**
 * The words of a title stay whole. Where letters are so large that there is no room for them, what stands beside the
 * title goes below it, if their row wraps.
 */
export function useTitleRoom(): ViewStyle {
  return { ...(useTextScale() >= LARGE_TEXT && MOST_OF_A_ROW), ...look.wholeWords };
}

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
    <View style={[styles.block, short && styles.short, useTitleRoom()]}>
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

interface TabHeaderProps {
  readonly title: string;
  readonly meta?: string;
  /** It lies over another screen. */
  readonly stacked?: boolean;
  readonly style?: StyleProp<ViewStyle>;
  /** What stands at the end of the row. */
  readonly children: ReactNode;
}

/** The title of a tab, a line about what it shows, and its tools. */
export function TabHeader({ title, meta, stacked = false, style, children }: TabHeaderProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const short = useShortWindow();
  return (
    <View style={[styles.header, style, short && SHORT_HEADER]}>
      {stacked && <BackButton onPress={goBack} />}
      <TabTitle
        title={title}
        meta={
          meta !== undefined && (
            <Text numberOfLines={short ? 1 : undefined} style={type.caption}>
              {meta}
            </Text>
          )
        }
      />
      {children}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  header: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    columnGap: 12,
    rowGap: 4,
    paddingHorizontal: 18,
    paddingTop: 12,
  },
  block: { flex: 1, minWidth: 0 },
  short: { flexDirection: 'row', alignItems: 'baseline', gap: 12 },
  smallTitle: { fontSize: SHORT_TITLE_SIZE, flexShrink: 1 },
  // It takes what the title leaves.
  shortMeta: { width: 0, flexGrow: 1 },
}));
