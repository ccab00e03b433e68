/*
 * Draws one pass as a row with two targets: the row itself opens the page of the pass, and a
 * button picks or drops it for an alert. The row keeps no state of its own, so the list passes in
 * the time and the marks and gets the presses back through callbacks. When now reaches the rise,
 * the row changes from the rise time to the set time and loses its button. openIssPass hands the
 * pass on by its rise time alone.
 */
import { router } from 'expo-router';
import { StyleSheet, Text, View } from 'react-native';
import { notificationAccess } from '../../../engine/notifications/access';
import { dateShort, isSameLocalDay } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  fonts,
  IconChevron,
  makeStyles,
  mouseFirst,
  radius,
  Touchable,
  useClock,
  useShared,
  useTheme,
} from '../../../ui';
import type { IssPass } from './iss-pass';
import { passSummary } from './pass-texts';

interface IssPassRowProps {
  readonly pass: IssPass;
  readonly now: number;
  /** The operator is to be told of it. */
  readonly picked: boolean;
  readonly onTogglePick: () => void;
  readonly onOpen: () => void;
  /** Its page stands beside the list. */
  readonly selected?: boolean;
  /** Whether a pass of another day tells its date. */
  readonly showDate?: boolean;
}

/** A pass in a card of several. */
export function IssPassRow({
  pass,
  now,
  picked,
  onTogglePick,
  onOpen,
  selected = false,
  showDate = true,
}: IssPassRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  const { riseAt, setAt } = pass;
  // A pass that rises exactly at now has begun. passesToAlert draws the same border, so the button
  // goes when an alert could no longer come.
  const isComing = riseAt > now;
  // The space belongs to the date, so a row without one starts straight with the time.
  const date = showDate && !isSameLocalDay(riseAt, now) ? `${dateShort(riseAt, now)} ` : '';
  // The set time isn't compared with now, so the list has to leave out passes that have set.
  const when = isComing ? `${date}${clock(riseAt)}` : t('iss.passes.now', { until: clock(setAt) });
  const summary = passSummary(pass, t);
  // The target that opens the page fills the row and is drawn first. The texts and the chevron let
  // presses through to it, while the pick button comes later, lies above it and takes its own.
  // Drawn last, the filling target would cover that button.
  return (
    <View style={[shared.groupRow, selected && shared.rowSelected]}>
      <Touchable
        role="button"
        aria-label={`${when}, ${summary}`}
        aria-current={selected ? 'page' : undefined}
        scaleTo={1}
        onPress={onOpen}
        wash
        style={StyleSheet.absoluteFill}
      />
      <View pointerEvents="none" style={shared.rowText}>
        <Text style={type.bodyStrong}>{when}</Text>
        <Text style={type.caption}>{summary}</Text>
      </View>
      {isComing && notificationAccess.remindersAvailable() && (
        <Touchable
          role="button"
          aria-selected={picked}
          // A mouse needs none, and would show it as a box around the button.
          hitSlop={mouseFirst() ? undefined : 8}
          onPress={onTogglePick}
          style={[styles.pick, picked && styles.picked]}
        >
          <Text style={[styles.pickText, picked && styles.pickedText]}>
            {t(picked ? 'iss.passes.picked' : 'iss.passes.pick')}
          </Text>
        </Touchable>
      )}
      <View pointerEvents="none">
        <IconChevron />
      </View>
    </View>
  );
}

/** `replace` where another pass stands already, beside the list that this one was chosen from. */
export function openIssPass({ riseAt }: IssPass, replace = false): void {
  // The search halves spans of time, so a rise can have a fraction of a millisecond. Rounding
  // moves it by half a millisecond at most, far less than the three minutes that findIssPass
  // allows by default.
  const href = { pathname: '/iss-pass', params: { rise: String(Math.round(riseAt)) } } as const;
  if (replace) router.replace(href);
  else router.push(href);
}

const useStyles = makeStyles(({ colors }) => ({
  pick: {
    minHeight: 30,
    justifyContent: 'center',
    paddingHorizontal: 13,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.border,
  },
  picked: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  pickText: { fontFamily: fonts.bodySemi, fontSize: 12.5, color: colors.neutral800 },
  pickedText: { color: colors.onBrand },
}));
