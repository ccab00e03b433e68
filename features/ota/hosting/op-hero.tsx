/*
 * Draws the panel from values handed in: it keeps no state of its own. The same props go on to the
 * time bar and the buttons, while the figures need the op alone. Presses travel back up as bot
 * commands through runCommand, as desk changes through change, or through onBlast. One command
 * under way, as told by commands.busy, disables every button here until busy is null again.
 */
import { Text, View } from 'react-native';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { MINUTE_MS } from '../../../foundation/time/durations';
import { IconRefresh, makeStyles, useClock } from '../../../ui';
import type { OtaCommands } from '../bot/use-ota-bot';
import { OtaOutlineButton, OtaStat, OtaTimeBar } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import type { ChangeDesk, OpDesk } from './op-desk';
import type { OwnOp } from './use-own-op';

interface OpHeroProps {
  readonly op: OwnOp;
  readonly commands: OtaCommands;
  /**
   * Must be the moment that op.timeLeft was counted from: the end is shown as now plus the time
   * left, so a different now would shift it.
   */
  readonly now: number;
  /** The keyboard on the screen leaves no room for more than the minutes. */
  readonly small: boolean;
  /**
   * Only endArmed is read here. It lives on the desk and not in component state, so an armed END
   * doesn't depend on this component staying mounted.
   */
  readonly desk: OpDesk;
  readonly change: ChangeDesk;
  readonly onBlast: () => void;
}

/** How long the own op still has, what it has brought, and what can be done about it. */
export function OpHero(props: OpHeroProps) {
  const { op, commands, small } = props;
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { ms, stated } = op.timeLeft;
  // Rounded to the nearest minute and not down: 90 seconds show as 2, and the last 29 seconds show
  // as 0 although the op still has time.
  const left = Math.round(ms / MINUTE_MS);
  const minutes = (
    <Text aria-label={t('ota.chase.opLeft', { left })} style={ota.heroFigure}>
      <Text>{left}</Text>
      <Text style={ota.heroUnit}> {t('ota.op.minutes')}</Text>
    </Text>
  );
  // The return stands after all the hooks, so their order stays the same when the keyboard comes
  // and goes.
  if (small) return <View style={[ota.hero, styles.hero]}>{minutes}</View>;
  return (
    <View style={[ota.hero, styles.hero]}>
      <View style={styles.top}>
        <View style={styles.takesRoom}>
          <Text style={[ota.statLabel, ota.inverseInkSoft]}>{t(stated ? 'ota.op.left' : 'ota.op.leftEstimated')}</Text>
          {minutes}
        </View>
        <OtaOutlineButton
          inverse
          icon={<IconRefresh size={15} color={ota.inverseInk.color} />}
          label={t(commands.busy === 'time' ? 'ota.op.asking' : 'ota.op.askBot')}
          disabled={commands.busy !== null}
          onPress={() => detached('ota.time', commands.runCommand('time', 'time'))}
        />
      </View>
      <Progress {...props} />
      <Figures op={op} />
      <Actions {...props} />
    </View>
  );
}

/**
 * The whole of the bar is the time gone plus the time left: 20 minutes gone and 40 left fill a
 * third. When the time left grows, the whole grows too and the bar falls back. The floor of 1 ms
 * avoids 0 / 0 when both are nothing.
 */
function Progress({ op: { session, timeLeft }, now }: OpHeroProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  const elapsed = now - session.startedAt;
  const began = t(session.adopted ? 'ota.op.pickedUpAt' : 'ota.op.onAirAt', { time: clock(session.startedAt) });
  const ends = t(timeLeft.stated ? 'ota.op.offAirAt' : 'ota.op.offAirAbout', { time: clock(now + timeLeft.ms) });
  return (
    <View style={styles.progress}>
      <OtaTimeBar inverse tone="brand" height={8} share={elapsed / Math.max(1, elapsed + timeLeft.ms)} />
      <View style={styles.times}>
        <Text style={[ota.meta, ota.inverseInkSoft]}>{began}</Text>
        <Text style={[ota.meta, ota.inverseInkSoft]}>{ends}</Text>
      </View>
    </View>
  );
}

/**
 * A figure that isn't known is left out instead of shown as zero. Without a fresh page the points
 * and countries fall back to null; a real 0 from the site passes the null check and is shown.
 */
function Figures({ op: { counted, confirmed, fresh, farthest } }: { readonly op: OwnOp }) {
  const ota = useOtaStyles();
  const t = useT();
  const { points = null, countries = null } = fresh?.page ?? {};
  return (
    <View style={ota.statsRow}>
      <OtaStat inverse label={t('ota.op.qsld')} value={`${confirmed}/${counted}`} style={ota.statsCell} />
      {points !== null && <OtaStat inverse label={t('ota.op.points')} value={points} style={ota.statsCell} />}
      {countries !== null && <OtaStat inverse label={t('ota.op.countries')} value={countries} style={ota.statsCell} />}
      {farthest && (
        <OtaStat
          inverse
          label={t(farthest.unit === 'km' ? 'ota.op.farthestKm' : 'ota.op.farthestMi')}
          value={farthest.value}
          style={ota.statsCell}
        />
      )}
    </View>
  );
}

function Actions({ op, commands, desk: { endArmed }, change, onBlast }: OpHeroProps) {
  const styles = useStyles();
  const t = useT();
  const { busy } = commands;
  const disabled = busy !== null;

  // The first press arms, the second sends. The desk is disarmed in the same press that sends, so
  // a further END has to be armed afresh. endArmed is the value of this render, so calling change
  // first doesn't alter what the next line sees.
  function end() {
    change({ endArmed: !endArmed });
    if (endArmed) detached('ota.done', commands.runCommand('done', 'done'));
  }

  // Sending is asked about first, because the desk is already disarmed while the command runs and
  // the label would otherwise fall back to the plain END.
  const endLabel = busy === 'done' ? 'ota.end.sendingDone' : endArmed ? 'ota.op.endConfirm' : 'ota.op.end';
  return (
    <View style={styles.actions}>
      {!op.session.atMax && (
        <OtaOutlineButton
          inverse
          label={t(busy === 'stay' ? 'ota.op.staySending' : 'ota.op.add30')}
          disabled={disabled}
          onPress={() => detached('ota.stay', commands.runCommand('stay', 'stay'))}
          style={styles.action}
        />
      )}
      <OtaOutlineButton
        inverse
        label={t(busy === 'blast' ? 'ota.blast.sending' : 'ota.op.blast')}
        disabled={disabled}
        onPress={onBlast}
        style={styles.action}
      />
      <OtaOutlineButton
        tone={endArmed ? 'dangerArmed' : 'danger'}
        label={t(endLabel)}
        disabled={disabled}
        onPress={end}
        style={styles.action}
      />
    </View>
  );
}

const useStyles = makeStyles(() => ({
  hero: { marginHorizontal: 14, marginBottom: 10 },
  top: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  takesRoom: { flex: 1, minWidth: 0 },
  progress: { gap: 6 },
  times: { flexDirection: 'row', justifyContent: 'space-between', gap: 10 },
  actions: { flexDirection: 'row', gap: 8 },
  action: { flex: 1, minWidth: 0, paddingHorizontal: 6 },
}));
