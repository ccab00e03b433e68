/*
 * Draws a bordered message in one of two tones, with optional content under the title and a button
 * to dismiss it. It keeps no open state of its own: a press only calls onClose, and the caller has
 * to stop rendering the banner.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../foundation/locale/i18n-provider';
import { look } from '../native/look';
import { IconCheck, IconX } from './icons';
import { useAnnounce } from './screen-hooks';
import { useInGroup } from './settings/groups';
import { fonts, makeStyles, radius, useTheme } from './theme';
import { Touchable } from './touchable';

interface StatusBannerProps {
  readonly tone: 'ok' | 'error';
  readonly title: string;
  readonly children?: ReactNode;
  readonly onClose: () => void;
}

/** Tells how an action ended, until it is dismissed. */
export function StatusBanner({ tone, title, children, onClose }: StatusBannerProps) {
  const styles = useStyles();
  const { colors, stateColors } = useTheme();
  const t = useT();
  // Only the title is handed on here, so whatever must be announced belongs there and not in the
  // children.
  useAnnounce(title);
  // Outside a group the banner brings its own margins; inside one it adds none.
  const inGroup = useInGroup();
  // Only "ok" gets the tick. The error tone differs by its colours alone, so the title has to say
  // what failed.
  const ok = tone === 'ok';
  return (
    <View style={[styles.banner, !inGroup && styles.alone, ok ? styles.ok : styles.error]}>
      <View style={styles.content}>
        <View style={styles.header}>
          {ok && <IconCheck size={14} color={stateColors.delivered} />}
          <Text style={[styles.title, ok ? styles.okTitle : styles.errorTitle]}>{title}</Text>
        </View>
        {children}
      </View>
      <Touchable
        role="button"
        aria-label={t('statusBanner.dismissA11y')}
        scaleTo={0.9}
        hitSlop={12}
        onPress={onClose}
        style={styles.dismiss}
      >
        <IconX size={14} color={colors.neutral600} />
      </Touchable>
    </View>
  );
}

/**
 * look.bar is spread last in both tones, so any key it returns wins over the background and border
 * colour set before it.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  banner: {
    flexDirection: 'row',
    gap: 12,
    padding: 12,
    borderRadius: radius.control,
    borderWidth: 1,
  },
  alone: { marginHorizontal: 16, marginTop: 8, marginBottom: 12 },
  ok: {
    backgroundColor: colors.fieldAddressee,
    borderColor: stateColors.delivered,
    ...look.bar(stateColors.delivered, 2),
  },
  error: {
    backgroundColor: stateColors.failedSubtle,
    borderColor: stateColors.failed,
    ...look.bar(stateColors.failed, 2),
  },
  content: { flex: 1, gap: 2 },
  header: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  title: { flexShrink: 1, fontFamily: fonts.monoSemi, fontSize: 13 },
  okTitle: { color: stateColors.delivered },
  errorTitle: { color: stateColors.failed },
  dismiss: { alignSelf: 'flex-start', marginTop: 2 },
}));
