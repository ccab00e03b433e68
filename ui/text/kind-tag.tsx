/*
 * Draws the small label that tells the kind of a conversation. A table gives each kind its message
 * key and one of four looks, and the look then picks two styles, one for the box and one for its
 * letters.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import type { MessageKey } from '../../i18n/catalog';
import type { ThreadKind } from '../../storage/threads/thread-ids';
import { fonts, makeStyles, radius } from '../theme';

interface KindTagProps {
  /** "off" marks a group that is switched off. */
  readonly kind: ThreadKind | 'off';
}

/**
 * Each look needs two entries in `useStyles`: one of its own name and one with "Label" added, as
 * in "soft" and "softLabel".
 */
type TagLook = 'filled' | 'soft' | 'gateway' | 'outline';

const TAGS = new Map<KindTagProps['kind'], readonly [MessageKey, TagLook]>([
  ['group', ['callsign.tag.group', 'filled']],
  ['off', ['callsign.tag.off', 'soft']],
  ['app', ['callsign.tag.app', 'soft']],
  ['net', ['callsign.tag.net', 'filled']],
  ['service', ['callsign.tag.service', 'soft']],
  ['sms', ['callsign.tag.sms', 'gateway']],
  ['email', ['callsign.tag.email', 'gateway']],
  ['packet', ['callsign.tag.packet', 'filled']],
]);

/** What kind of conversation a row of the thread list is. */
export function KindTag({ kind }: KindTagProps) {
  const styles = useStyles();
  const t = useT();
  // A kind missing from the table is shown as a bulletin, so a new kind needs its own entry to
  // avoid that. `as const` keeps the literal types by which `styles` is indexed.
  const [key, look] = TAGS.get(kind) ?? (['callsign.tag.bulletin', 'outline'] as const);
  return (
    <View style={[styles.tag, styles[look]]}>
      <Text style={[styles.label, styles[`${look}Label`]]}>{t(key)}</Text>
    </View>
  );
}

/**
 * The styles of a look are applied after `tag` and `label` and win over them: letters are 9.5
 * high, but 8.5 in the gateway look.
 */
const useStyles = makeStyles(({ colors }) => ({
  tag: { borderRadius: radius.pill, alignSelf: 'center' },
  label: { fontFamily: fonts.monoSemi, fontSize: 9.5, letterSpacing: 0.3 },
  filled: { backgroundColor: colors.brand500, paddingHorizontal: 6, paddingVertical: 1 },
  filledLabel: { color: colors.onBrand },
  soft: { backgroundColor: colors.brand100, paddingHorizontal: 6, paddingVertical: 1 },
  softLabel: { color: colors.brand700 },
  gateway: { backgroundColor: colors.brand100, borderWidth: 1, borderColor: colors.brand500, paddingHorizontal: 4 },
  gatewayLabel: { fontSize: 8.5, letterSpacing: 0, color: colors.brand700 },
  outline: { borderWidth: 1, borderColor: colors.neutral500, paddingHorizontal: 6 },
  outlineLabel: { color: colors.neutral700 },
}));
