/*
 * Draws the user's callsign, a caption and up to three figures on one card that calls `onPress`.
 * Figures exist only once the profile is loaded; until then, or when there is none, the caption
 * tells the state instead. `stripFigures` settles on this month or all time once, and both the
 * caption and the numbers follow that choice, so they can't disagree.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { IconChevron, makeStyles, Touchable } from '../../../ui';
import { OtaStat } from '../kit';
import type { OtaProfile } from '../site/site-pages';
import type { OwnProfile } from '../site/use-programme-site';
import { useOtaStyles } from '../use-ota-styles';
import { rankText, thousands } from './records';

interface YouStripProps {
  readonly profile: OwnProfile;
  readonly onPress: () => void;
}

/** What the user has earned, in one line that leads to all of it. */
export function YouStrip({ profile, onPress }: YouStripProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Comes from the station's identity and not from the profile, so the callsign shows even while
  // nothing is loaded.
  const call = useEngineValue(({ identity }) => identity.call);
  const figures = profile.kind === 'ok' ? stripFigures(profile.page.page) : null;

  // Figures take precedence; without them, any state other than "none" and "failed" reads as
  // loading.
  function words(): string {
    if (figures) return t(figures.isThisMonth ? 'ota.home.thisMonth' : 'ota.home.allTime');
    if (profile.kind === 'none') return t('ota.profile.none');
    return t(profile.kind === 'failed' ? 'ota.home.stripFailed' : 'ota.profile.loading');
  }

  return (
    <Touchable
      role="button"
      aria-label={t('ota.seg.record')}
      scaleTo={0.985}
      onPress={onPress}
      style={({ pressed }) => [ota.card, styles.strip, pressed && ota.outlinePressed]}
    >
      <View style={styles.who}>
        <Text numberOfLines={1} style={ota.callsignSmall}>
          {call}
        </Text>
        <Text numberOfLines={2} style={ota.meta}>
          {words()}
        </Text>
      </View>
      {figures && (
        <>
          <OtaStat label={t('ota.op.points')} value={thousands(figures.points)} />
          <OtaStat label={t('ota.end.qsos')} value={thousands(figures.qsos)} />
          {figures.rank !== null && <OtaStat label={t('ota.home.rank')} value={rankText(figures.rank)} />}
        </>
      )}
      <IconChevron />
    </Touchable>
  );
}

interface StripFigures {
  readonly isThisMonth: boolean;
  readonly points: number | null;
  readonly qsos: number | null;
  /**
   * Null hides the rank altogether, while unknown points or QSOs keep their place and show a dash.
   */
  readonly rank: number | null;
}

/** This month's figures where the scoreboard has them. */
function stripFigures({ scoreboard, points, qsos }: OtaProfile): StripFigures {
  // `name` must be in lower case, since only the scoreboard's own measure is converted.
  const monthOf = (name: string) => scoreboard.find(({ measure }) => measure.toLowerCase() === name)?.month;
  const month = monthOf('points');
  // The month's points decide for all figures. A value of 0 still counts as this month; a missing
  // row or a null value falls back to the profile's overall figures, without a rank.
  if (month === undefined || month.value === null) return { isThisMonth: false, points, qsos, rank: null };
  // An unknown QSO count stays null here: filling in the overall one would mix two periods under
  // one caption.
  return { isThisMonth: true, points: month.value, qsos: monthOf('qsos')?.value ?? null, rank: month.rank };
}

const useStyles = makeStyles(() => ({
  strip: { flexDirection: 'row', alignItems: 'center', gap: 14 },
  who: { flex: 1, minWidth: 0, gap: 2 },
}));
