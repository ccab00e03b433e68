/*
 * Shows a running emergency: a banner with the time since its start, the facts of its beacons,
 * what keeps them from going out, and the button that ends it. Each part reads the engine through
 * its own selectors, while one clock is passed down from the top so that the times on the page
 * agree. Whether the call is unheard decides the wording of the banner. A callsign that can't be
 * transmitted replaces the other troubles, but the way to stand down stays.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import type { AppEngine } from '../../engine/app-engine';
import { useEngineValue } from '../../engine/use-engine';
import { isDesktop } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { t as translate } from '../../foundation/locale/language';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import {
  confirmDialog,
  makeStyles,
  onComputer,
  radius,
  Touchable,
  useFactRoom,
  useNow,
  useShared,
  useTheme,
  useUnits,
} from '../../ui';
import { emergencyWords } from '../beacon/beacon-frames';
import { isUnheard } from '../beacon/unheard-emergency';
import { DesktopPositionNotice, PositionActions } from '../radio/beacon/desktop-position-notice';
import { CallsignRefusal } from './callsign-refusal';

/** By then the beacons of a new call run, or something is wrong. */
const STARTS_WITHIN_MS = 5000;

/** While the station calls for help: whether anybody can hear it, and the way to end it. */
export function EmergencyActive() {
  const styles = useStyles();
  const t = useT();
  const startedAt = useEngineValue(({ config }) => config.emergencyStartedAt);
  const isBlocked = useEngineValue(({ config }) => transmitCallsignBlock(config.callsign) !== null);
  const unheard = useEngineValue(isUnheard);
  const withinMetres = useEngineValue(guessedWithin);
  // One reading serves the banner, the facts and the check for a call that has just begun. That
  // check takes the absolute difference, so a start time more than 5 s ahead of the clock doesn't
  // count as recent either.
  const now = useNow(true, 1000);
  const sent = withinMetres === null ? 'emergency.active.detail' : 'emergency.active.detail.guessed';
  // A call that isn't heard outranks a guessed position: the text must not speak of sending when
  // nothing goes out.
  const detail = unheard ? 'emergency.active.detail.refused' : sent;
  return (
    <>
      <View style={styles.alarm}>
        <Text role="alert" style={styles.alarmTitle}>
          {t(unheard ? 'emergencyBanner.notTransmitting' : 'emergency.active')}
        </Text>
        <Text style={styles.alarmDetail}>{t(detail, { elapsed: elapsed(startedAt, now) })}</Text>
      </View>
      <Facts now={now} />
      <Trouble hasJustBegun={Math.abs(now - startedAt) < STARTS_WITHIN_MS} />
      {withinMetres !== null && <GuessedPosition withinMetres={withinMetres} />}
      {unheard && isDesktop() && <DesktopPositionNotice />}
      <StandDown isBlocked={isBlocked} />
    </>
  );
}

/**
 * Gives the radius of a guessed position in metres. The final fallback turns false, undefined and
 * 0 alike into null, so callers have one value to test for, and a radius of 0 counts as no guess.
 */
function guessedWithin({ beacon }: AppEngine): number | null {
  return (beacon.kind === 'running' && beacon.emergency?.withinMetres) || null;
}

function GuessedPosition({ withinMetres }: { readonly withinMetres: number }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // The radius comes in metres and is handed on in kilometres: 2500 becomes 2.5.
  const distance = useUnits().distanceApprox(withinMetres / 1000);
  return (
    <View role="status" style={shared.beaconBlock}>
      <Text style={type.bodyStrong}>{t('emergency.guessed', { distance })}</Text>
      {onComputer() && <PositionActions />}
    </View>
  );
}

/**
 * Rounds down to whole minutes and hours, so 3599 s reads as 59 min, and 5400 s as 90 min, which
 * gives 1 h 30 min. It translates without a hook and can therefore be called outside a component.
 */
export function elapsed(since: number, now: number): string {
  const seconds = secondsSince(since, now);
  if (seconds < 60) return translate('emergency.elapsed.seconds', { count: seconds });
  const minutes = Math.floor(seconds / 60);
  if (minutes < 60) return translate('emergency.elapsed.minutes', { count: minutes });
  return translate('emergency.elapsed.hours', { hours: Math.floor(minutes / 60), minutes: minutes % 60 });
}

/**
 * Never negative: a time that lies ahead of the clock counts as 0 s.
 */
function secondsSince(time: number, now: number): number {
  return Math.max(0, Math.round((now - time) / 1000));
}

function Facts({ now }: { readonly now: number }) {
  const shared = useShared();
  const t = useT();
  // Null until the beacon engine runs, and then the count shows a dash instead of a zero that
  // nobody has counted.
  const facts = useEngineValue(({ beacon }) => (beacon.kind === 'running' ? beacon.emergency : null));
  const lastAt = facts?.lastBeaconAt ?? null;
  // The words depend on whether the position is guessed, so they are built from the same test that
  // shows the notice above.
  const text = useEngineValue((engine) => emergencyWords(engine.config.emergencyText, guessedWithin(engine) !== null));
  return (
    <View style={shared.block}>
      <Row label={t('emergency.row.sent')} value={facts ? String(facts.beaconCount) : '—'} />
      <Row
        label={t('emergency.row.last')}
        value={
          lastAt === null
            ? t('emergency.row.last.none')
            : t('emergency.row.last.ago', { seconds: secondsSince(lastAt, now) })
        }
      />
      <Row
        label={t('emergency.row.message')}
        value={text === '' ? t('emergency.row.message.bare') : t('emergency.row.message.value', { text })}
      />
    </View>
  );
}

function Row({ label, value }: { readonly label: string; readonly value: string }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const room = useFactRoom(104);
  return (
    <View style={styles.row}>
      <Text style={[shared.mono, room.label]}>{label}</Text>
      <Text selectable style={[type.bodyStrong, shared.rowText, room.value]}>
        {value}
      </Text>
    </View>
  );
}

/**
 * Picks one trouble to show, the callsign first, then an error, then a missed beacon. With none of
 * these it still reports a stopped engine, unless the call is so young that the engine may yet
 * start.
 */
function Trouble({ hasJustBegun }: { readonly hasJustBegun: boolean }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const block = useEngineValue(({ config }) => transmitCallsignBlock(config.callsign));
  const isRunning = useEngineValue(({ beacon }) => beacon.kind === 'running');
  const error = useEngineValue(({ beacon }) => (beacon.kind === 'running' ? beacon.emergency?.error : null));
  const missed = useEngineValue(({ beacon }) => (beacon.kind === 'running' ? beacon.emergency?.missed : null));
  const isUnable = useEngineValue(isUnheard);
  if (block) return <CallsignRefusal block={block} />;
  // Two seconds after the start an engine that isn't running yet is passed over, after six it is
  // reported. Where the call is already known to be unheard, there is no such grace.
  if (!error && !missed && (isRunning || (hasJustBegun && !isUnable))) return null;
  return (
    <View role="alert" style={shared.errorBlock}>
      <Text style={shared.errorText}>{error || missed || t('emergency.engineStopped')}</Text>
      {error && <Text style={type.caption}>{t('emergency.stillTrying')}</Text>}
    </View>
  );
}

function StandDown({ isBlocked }: { readonly isBlocked: boolean }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Taken off the engine and called on its own below, so it must not depend on its receiver.
  const deactivateEmergency = useEngineValue((engine) => engine.deactivateEmergency);
  // The all-clear may have to wait for a position.
  const [isEnding, setEnding] = useState(false);

  async function confirmStandDown() {
    const confirmed = await confirmDialog({
      title: t('emergency.standDown.confirm'),
      body: t(isBlocked ? 'emergency.standDown.refused' : 'emergency.standDown.body'),
      cancelText: t('emergency.standDown.keep'),
      confirmText: t('emergency.standDown.confirmAction'),
    });
    if (!confirmed) return;
    // Set only after the answer, so a declined dialog leaves the button as it was. While the
    // promise is pending the button is disabled, and a second press can't end the call twice.
    setEnding(true);
    // Frees the button after a failure as well; the rejection still travels on to the caller,
    // which hands it to detached.
    await deactivateEmergency().finally(() => setEnding(false));
  }

  return (
    <View style={styles.standDown}>
      <Touchable
        role="button"
        disabled={isEnding}
        onPress={() => detached('emergency.deactivate', confirmStandDown())}
        style={[shared.wideButton, styles.button, isEnding && styles.ending]}
      >
        <Text style={shared.wideButtonText}>{t('emergency.standDown')}</Text>
      </Touchable>
      <Text style={type.caption}>{t(isBlocked ? 'emergency.standDown.refused' : 'emergency.standDown.footnote')}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  alarm: {
    marginHorizontal: 14,
    marginBottom: 6,
    padding: 16,
    gap: 4,
    borderRadius: radius.card,
    backgroundColor: stateColors.failed,
  },
  alarmTitle: { ...type.navTitle, color: colors.bg },
  alarmDetail: { ...type.body, color: colors.bg },
  row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 12 },
  standDown: { marginHorizontal: 14, marginTop: 12, gap: 10 },
  button: { minHeight: 52 },
  ending: { opacity: 0.45 },
}));
