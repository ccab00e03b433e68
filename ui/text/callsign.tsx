/*
 * Shows a callsign with its SSID styled apart from the base call, as plain text, as a link or as
 * something to hold for copying. `Callsign` chooses the form from its props, and both pressable
 * forms wrap the plain one. They keep the copied state themselves and hand it down, so that the
 * badge appears inside the same row as the text. The sign for how a station was heard can also be
 * used alone.
 */
import { useRouter } from 'expo-router';
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { ProvenanceSummary } from '../../storage/heard/packet-log';
import { IconChevron, IconGlobe, IconRadioWaves } from '../icons';
import { fonts, makeStyles, useTheme } from '../theme';
import { Touchable } from '../touchable';
import { useCopied } from './use-copied';

const HOLD_TO_COPY_MS = 350;
const COPIED_MS = 1400;

export interface CallsignProps {
  /** The base call, with "-" and the SSID where there is one. */
  readonly value: string;
  readonly size?: number;
  readonly provenance?: ProvenanceSummary;
  /** A press opens the station's page, or does what `onOpen` says. */
  readonly link?: boolean;
  /** A long press or a right click copies it. */
  readonly copyable?: boolean;
  readonly onOpen?: () => void;
}

/** A callsign as text. In a row that is pressed itself, leave `link` off. */
export function Callsign(props: CallsignProps) {
  // The link is asked for first because it deals with `copyable` itself; the other way round, a
  // callsign with both props would no longer open anything.
  if (props.link) return <CallsignLink {...props} />;
  if (props.copyable) return <CopyableCallsign {...props} />;
  return <CallsignText {...props} />;
}

function CallsignText({
  value,
  size = 15,
  provenance,
  selectable = false,
  copied = false,
}: CallsignProps & { readonly selectable?: boolean; readonly copied?: boolean }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // For "N0CALL-9" the dash is at 6, which gives "N0CALL" and "-9", so the dash is styled with the
  // SSID. Without a dash the index is -1 and the whole value is shown as the base call.
  const dash = value.indexOf('-');
  // By its key the text is made anew for another callsign: a browser that translates the page would change only its SSID.
  return (
    <View style={styles.row}>
      <Text key={value} style={[type.callsign, { fontSize: size }]} selectable={selectable}>
        {dash < 0 ? value : value.slice(0, dash)}
        {dash >= 0 && <Text style={[type.ssid, { fontSize: size }]}>{value.slice(dash)}</Text>}
      </Text>
      {provenance && <ProvenanceBadge value={provenance} size={size * 0.75} />}
      {copied && <Text style={styles.copied}>{t('callsign.copiedBadge')}</Text>}
    </View>
  );
}

/**
 * `onOpen` and `copyable` are taken out here, and the rest goes on to `CallsignText`.
 */
function CallsignLink({ onOpen, copyable, ...text }: CallsignProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const router = useRouter();
  const [copied, copy] = useCopied(COPIED_MS);
  // The chevron is scaled from this, 10.5 for the usual 15, so the fallback has to equal the
  // default in `CallsignText`.
  const size = text.size ?? 15;
  // Encoding keeps a value with a slash in one segment of the path: "N0CALL/P" becomes
  // "N0CALL%2FP".
  const open = onOpen ?? (() => router.push(`/station/${encodeURIComponent(text.value)}`));
  return (
    <Touchable
      role="link"
      aria-label={t('callsign.openStationA11y', { callsign: text.value })}
      accessibilityHint={copyable ? t('callsign.copyHint') : undefined}
      hitSlop={8}
      onPress={open}
      onLongPress={copyable ? () => copy(text.value) : undefined}
      delayLongPress={HOLD_TO_COPY_MS}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      <CallsignText {...text} selectable={copyable} copied={copied !== null} />
      <IconChevron size={size * 0.7} color={colors.brand600} strokeWidth={2.6} />
    </Touchable>
  );
}

/**
 * There is no `onPress` here: a short press copies nothing, only one held for `HOLD_TO_COPY_MS`
 * does.
 */
function CopyableCallsign(text: CallsignProps) {
  const t = useT();
  const [copied, copy] = useCopied(COPIED_MS);
  return (
    <Touchable
      aria-label={text.value}
      accessibilityHint={t('callsign.copyHint')}
      accessibilityRole="text"
      hitSlop={4}
      scaleTo={1}
      onLongPress={() => copy(text.value)}
      delayLongPress={HOLD_TO_COPY_MS}
    >
      <CallsignText {...text} selectable copied={copied !== null} />
    </Touchable>
  );
}

interface ProvenanceBadgeProps {
  readonly value: ProvenanceSummary;
  readonly size?: number;
}

export function ProvenanceBadge({ value, size = 11 }: ProvenanceBadgeProps) {
  const styles = useStyles();
  const t = useT();
  // Nothing is drawn when the origin isn't known. The return stands below the hooks, which have to
  // run in the same order on each render.
  if (value === 'unknown') return null;
  // Each icon is left out only for the opposite origin: "rf" shows the waves, "internet" the
  // globe, and any other value both.
  return (
    <View style={styles.badge} role="img" aria-label={t(`a11y.heard.${value}`)}>
      {value !== 'internet' && <IconRadioWaves size={size} />}
      {value !== 'rf' && <IconGlobe size={size} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  pressed: { opacity: 0.5 },
  copied: {
    fontFamily: fonts.monoSemi,
    fontSize: 8.5,
    color: colors.bg,
    backgroundColor: colors.text,
    paddingHorizontal: 5,
  },
  badge: { flexDirection: 'row', alignItems: 'center', gap: 3 },
}));
