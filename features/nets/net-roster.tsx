/*
 * Draws the block that shows who has checked in to a net: a heading, then a line for an empty
 * roster or the first rows of it, and a link to the site if there are more. The card holds no list
 * of its own: lines and total arrive together in the roster, and a null onOpenSite leaves the link
 * out however long the roster is.
 */
import { Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import { Callsign, makeStyles, PanelDivider, Touchable, useClock, useShared, useTheme } from '../../ui';
import { ExternalLabel } from '../../ui/help/external-label';
import type { NetRoster } from './nets-directory';

/**
 * Also decides on the link, which goes by the total and not by the lines at hand: a total of 40
 * gives at most 25 rows and the link, a total of 25 gives no link.
 */
const LINES_SHOWN = 25;

interface NetRosterCardProps {
  readonly roster: NetRoster;
  /** Where everybody is listed; null in a build that knows no site. */
  readonly onOpenSite: (() => void) | null;
}

/** Who has checked in. */
export function NetRosterCard({ roster: { lines, total }, onOpenSite }: NetRosterCardProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  return (
    <View style={shared.block}>
      <Text role="heading" aria-level={2} style={type.navTitle}>
        {t('nets.net.roster')}
      </Text>
      {lines.length === 0 && <Text style={type.secondary}>{t('nets.net.roster.empty')}</Text>}
      {lines.slice(0, LINES_SHOWN).map(({ callsign, at, words }, index) => (
        <View key={`${callsign} ${at}`} style={styles.line}>
          {index > 0 && <PanelDivider />}
          <View style={styles.who}>
            <Callsign value={callsign} link />
            {at !== null && <Text style={type.data}>{clock(at)}</Text>}
          </View>
          {words && (
            <Text numberOfLines={2} style={type.secondary}>
              {words}
            </Text>
          )}
        </View>
      ))}
      {total > LINES_SHOWN && onOpenSite && (
        <Touchable role="link" hitSlop={8} onPress={onOpenSite}>
          <ExternalLabel text={t('nets.net.roster.all')} />
        </Touchable>
      )}
    </View>
  );
}

const useStyles = makeStyles(() => ({
  line: { gap: 5 },
  who: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 10 },
}));
