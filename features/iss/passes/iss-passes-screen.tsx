/*
 * Lists the passes of the next five days in one card per local day, either as a page of its own or
 * beside another screen. The place comes in as a prop, while the clock and the elevation floor are
 * read here and handed to useIssPasses. Its passes then go through groupPassesByDay into the rows.
 * A row hands its presses back: the pick button runs togglePassPick, and the rest of the row opens
 * the pass.
 */
import type { ReactNode } from 'react';
import { ScrollView, Text } from 'react-native';
import { notificationAccess } from '../../../engine/notifications/access';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import type { LatLon } from '../../../foundation/great-circle';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  GroupBody,
  makeStyles,
  SectionHeading,
  SettingsGroup,
  SettingsPage,
  useNow,
  useScreenFocused,
  useShared,
  useTheme,
} from '../../../ui';
import { mayNotify } from '../../settings/may-notify';
import { useIssHere } from '../use-iss-here';
import { usePassPicks } from '../use-iss-settings';
import type { IssPass } from './iss-pass';
import { groupPassesByDay, PICK_TOLERANCE_MS } from './pass-alerts';
import { IssPassRow, openIssPass } from './pass-row';
import { ISS_PASSES_DAYS, issListFloor } from './pass-search';
import { passDay } from './pass-texts';
import { useIssPasses } from './use-iss-passes';

/** The passes of the next days. */
export function IssPassesScreen() {
  // With neither beside nor selectedRiseAt the list has a back button, marks no row, and pushes a
  // page when a pass is pressed.
  return <IssPassList here={useIssHere(true).here} />;
}

interface IssPassListProps {
  readonly here: LatLon | null;
  /** The list stands beside a screen. */
  readonly beside?: boolean;
  /** The rise of the pass that this screen shows. */
  readonly selectedRiseAt?: number;
}

export function IssPassList({ here, beside = false, selectedRiseAt }: IssPassListProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const focused = useScreenFocused();
  // What stands beside a screen has no focus of its own, and is gone when the screen has none.
  const now = useNow(focused || beside);
  // A line above zero is the floor itself, and otherwise the floor is 10 degrees: a line of 15
  // gives 15, a line of 0 gives 10. The text for an empty list names this same number.
  const floor = useEngineValue(({ config }) => issListFloor(config.issPassLineElevation));
  const { passes, missing } = useIssPasses(here, now, { days: ISS_PASSES_DAYS, floor, renewMs: 3_600_000 });
  const picks = usePassPicks();
  // Days come out in the order in which their first pass is met, so the passes have to arrive
  // sorted by time.
  const days = groupPassesByDay(passes);
  const note = notificationNote();

  async function togglePassPick(pass: IssPass) {
    // A pass that is picked already is dropped without asking. A new pick waits for mayNotify, and
    // a refusal leaves the picks as they were.
    if (picks.isPicked(pass) || (await mayNotify())) await picks.toggle(pass);
  }

  // The selected row is found by nearness, since newer orbit elements shift the rise a little.
  // With selectedRiseAt at 10:00:00, a rise at 10:02:59 is marked and one at 10:03:01 isn't. Once
  // a pass is selected, opening another replaces its page instead of stacking a second one.
  return (
    <SettingsPage title={t('iss.passes.title')} back={!beside}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        {note && <Text style={[type.caption, styles.note]}>{t(note)}</Text>}
        {missing || days.length === 0 ? (
          <SettingsGroup>
            <GroupBody>
              <Text style={type.secondary}>
                {missing ? t(missing) : t('iss.passes.noneDays', { degrees: floor, days: ISS_PASSES_DAYS })}
              </Text>
            </GroupBody>
          </SettingsGroup>
        ) : null}
        {days.map(({ dayStart, passes }) => (
          <DayOfPasses key={dayStart} title={passDay(dayStart, now, t)}>
            {passes.map((pass) => (
              <IssPassRow
                key={pass.riseAt}
                pass={pass}
                now={now}
                picked={picks.isPicked(pass)}
                onTogglePick={() => detached('iss.pick', togglePassPick(pass))}
                onOpen={() => openIssPass(pass, selectedRiseAt !== undefined)}
                selected={selectedRiseAt !== undefined && Math.abs(pass.riseAt - selectedRiseAt) <= PICK_TOLERANCE_MS}
                showDate={false}
              />
            ))}
          </DayOfPasses>
        ))}
        <Text style={[type.caption, styles.note]}>{t('iss.passes.pickHint')}</Text>
      </ScrollView>
    </SettingsPage>
  );
}

function DayOfPasses({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <>
      <SectionHeading label={title} />
      <SettingsGroup>{children}</SettingsGroup>
    </>
  );
}

/**
 * Answers a translation key, or null when there is nothing to tell. Whether reminders exist at all
 * is asked first, because the note on the open tab has a meaning only where they do.
 */
function notificationNote() {
  if (!notificationAccess.remindersAvailable()) return 'iss.passAlerts.web';
  return notificationAccess.remindersNeedOpenTab() ? 'iss.passes.webNote' : null;
}

const useStyles = makeStyles(() => ({ note: { marginHorizontal: 20, marginTop: 10, marginBottom: 6 } }));
