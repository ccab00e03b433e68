/*
 * Draws one row for a gap in reception, with its length, its start and end, and the reason for it.
 * The times follow the operator's clock setting, and dates are added only where the times alone
 * would mislead.
 */
import { Text, View } from 'react-native';
import { dateShort, isSameLocalDay, minutesLeft } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { gapReasonLabel } from '../../links/receive-health';
import { look } from '../../native/look';
import type { ReceptionGap } from '../../storage';
import { makeStyles, useClock } from '../../ui';

/** A stretch in which the station could hear nobody, so that it isn't taken for a quiet band. */
export function GapRow({ gap: { startedAt, endedAt, reason } }: { readonly gap: ReceptionGap }) {
  const styles = useStyles();
  const { clock } = useClock();
  const t = useT();
  const range = gapRange(startedAt, endedAt, clock);
  return (
    <View style={styles.row}>
      <Text style={styles.title}>{t('packets.gap.title', { duration: minutesLeft(endedAt - startedAt), range })}</Text>
      <Text style={styles.reason}>{gapReasonLabel(reason)}</Text>
    </View>
  );
}

/**
 * Within one local day the times are enough, as in '14:05–14:20'. A gap from 23:50 to 00:10 lasts
 * only 20 minutes but touches two days, so both ends get their date and the dash gets spaces
 * around it.
 */
function gapRange(startedAt: number, endedAt: number, clock: (time: number) => string): string {
  if (isSameLocalDay(startedAt, endedAt)) return `${clock(startedAt)}–${clock(endedAt)}`;
  return [startedAt, endedAt].map((time) => `${dateShort(time)} ${clock(time)}`).join(' – ');
}

const useStyles = makeStyles(({ colors, type }) => ({
  row: {
    paddingLeft: 14,
    paddingRight: 12,
    paddingVertical: 9,
    gap: 2,
    backgroundColor: colors.surface,
    ...look.bar(colors.brand500, 3),
  },
  title: { ...type.monoStrong, color: colors.text },
  reason: type.caption,
}));
