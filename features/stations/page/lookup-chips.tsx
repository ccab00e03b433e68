/*
 * Draws a row of links to web sites about one station or object. The list comes from
 * externalLookups; each chip opens its own address in turn and reports the use.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackEvent } from '../../../foundation/reports/analytics';
import { fonts, IconExternal, makeStyles, openExternal, radius, Touchable, useTheme } from '../../../ui';
import {
  externalLookups,
  type LookupKind,
  type LookupLink,
  useLookupSites,
  withReferral,
} from '../../support/external-lookups';

interface ExternalLookupChipsProps {
  /** A callsign, or the name of an object. */
  readonly target: string;
  /**
   * Passed on as it is; when left out, externalLookups decides what an undefined kind means.
   */
  readonly kind?: LookupKind;
}

/** Web sites that tell more about a station or object. */
export function ExternalLookupChips({ target, kind }: ExternalLookupChipsProps) {
  const styles = useStyles();
  const t = useT();
  const lookups = externalLookups(target, t, useLookupSites(), kind);
  // Without this an empty row would still take up its bottom margin.
  if (lookups.length === 0) return null;
  return (
    <View style={styles.chips}>
      {lookups.map((lookup) => (
        <LookupChip key={lookup.id} {...lookup} />
      ))}
    </View>
  );
}

function LookupChip({ id, site, detail, url }: LookupLink) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();

  function open() {
    // Only the id of the lookup is passed to the event, not the callsign or the address. The
    // referral is added at the moment of opening, so url itself stays as it was given.
    trackEvent('external', 'open', id);
    void openExternal(withReferral(url));
  }

  // The chip shows just the site's name; the spoken label also says what opens, where there is a
  // detail to tell.
  return (
    <Touchable
      role="link"
      aria-label={detail === null ? t('station.lookup.openSite', { site }) : t('station.lookup.open', { site, detail })}
      onPress={open}
      style={styles.chip}
    >
      <Text style={styles.label}>{site}</Text>
      <IconExternal size={12} color={colors.neutral600} />
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginHorizontal: 18, marginBottom: 12 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 32,
    paddingHorizontal: 13,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.border,
  },
  label: { fontFamily: fonts.bodySemi, fontSize: 12.5, color: colors.neutral800 },
}));
