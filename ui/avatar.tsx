/*
 * Draws the tile of a conversation: an icon where its kind has one, otherwise one or two
 * characters that avatarText derives from kind and label. Icon, text and corner radius scale with
 * the size, and muted swaps the brand colours for neutral ones.
 */
import { type StyleProp, View, type ViewStyle } from 'react-native';
import type { ThreadKind } from '../storage/threads/thread-ids';
import { type Icon, IconMail, IconMessages, IconPeople, IconServices } from './icons';
import { FixedText } from './text/fixed-text';
import { fonts, makeStyles, useTheme } from './theme';

export const AVATAR_SIZE = 34;
/** What the avatar takes in a row, and where the lines between rows begin. */
export const AVATAR_GUTTER = 45;

interface AvatarProps {
  readonly kind: ThreadKind;
  /** The conversation's name, or its peer. */
  readonly label: string;
  readonly muted?: boolean;
  readonly size?: number;
  readonly style?: StyleProp<ViewStyle>;
}

/**
 * Kinds missing here, such as direct, sms and net, show text instead.
 */
const KIND_ICONS = new Map<ThreadKind, Icon>([
  ['service', IconServices],
  ['app', IconMessages],
  ['email', IconMail],
  ['group', IconPeople],
]);

/** The tile that begins a row of the thread list. The row's own words say the same, so screen readers skip it. */
export function Avatar({ kind, label, muted = false, size = AVATAR_SIZE, style }: AvatarProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const color = muted ? colors.neutral600 : colors.brand700;
  const KindIcon = KIND_ICONS.get(kind);
  return (
    <View
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      style={[
        styles.tile,
        muted && styles.muted,
        { width: size, height: size, borderRadius: Math.round(size * 0.32) },
        style,
      ]}
    >
      {KindIcon ? (
        <KindIcon size={Math.round(size * 0.46)} color={color} strokeWidth={2.2} />
      ) : (
        <FixedText style={[styles.initials, { color, fontSize: size * 0.35 }]}>{avatarText(kind, label)}</FixedText>
      )}
    </View>
  );
}

/**
 * Starts with + or a digit and allows no letters, so a callsign such as 2E0ABC isn't taken for a
 * number.
 */
const PHONE_NUMBER = /^[+\d][\d ().-]*$/;

/**
 * The order matters: net is settled before the label is looked at, and a blank label before the
 * pattern.
 */
export function avatarText(kind: ThreadKind, label: string): string {
  if (kind === 'net') return '#';
  const name = label.trim();
  if (name === '') return '?';
  // Keeps the last two digits: +1 (555) 010-0199 gives 99. A lone + leaves nothing, which becomes
  // #.
  if (PHONE_NUMBER.test(name)) return name.replace(/\D/g, '').slice(-2) || '#';
  // Cuts at the first hyphen, so a suffix never shows: AB1CD-7 gives AB.
  return (name.split('-')[0] ?? '').slice(0, 2).toUpperCase();
}

const useStyles = makeStyles(({ colors }) => ({
  tile: {
    flexGrow: 0,
    flexShrink: 0,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colors.brand200,
  },
  muted: { backgroundColor: colors.neutral200 },
  initials: { fontFamily: fonts.monoSemi, letterSpacing: -0.2 },
}));
