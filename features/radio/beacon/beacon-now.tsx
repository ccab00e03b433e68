/*
 * Puts the enabled beacons on the air at a press and reports around the button what the station
 * does by itself. A press runs through `send`, which beacons from this device or first takes the
 * station over from the device that holds it, and the answer comes back as a problem or as the
 * time of sending. That result and the sending flag are local state, while the rest is read live
 * from the engine. The countdown and the last position both draw on the running beacon, so they
 * disappear together when the station isn't running.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { countdown } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { uptime } from '../../../foundation/time/uptime';
import { useSnapshot } from '../../../seam/use-snapshot';
import {
  hapticTap,
  makeStyles,
  Touchable,
  useAnnounce,
  useClock,
  useNow,
  useShared,
  useTheme,
  useUnits,
} from '../../../ui';
import { beaconName } from '../../beacon/beacon-profile';
import { PlaceUnknownButton } from '../../location/set-position';

/** Another of the user's devices is on the air as the station. */
export interface BeaconHeld {
  readonly text: string;
  /** Takes the station to this device and beacons; answers as `beaconNow` does. */
  readonly takeOver: () => Promise<string | null>;
}

/**
 * Null means that no other device holds the station, and callers use that to choose between a
 * plain send and a takeover.
 */
export function useBeaconHeld(): BeaconHeld | null {
  const t = useT();
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const takeOverStation = useEngineValue((engine) => engine.takeOverStation);
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  if (holder === null) return null;
  return {
    text: t('lease.elsewhere', { holder }),
    async takeOver() {
      // The takeover has to finish first. If it rejects, `beaconNow` isn't called and the
      // rejection reaches the caller.
      await takeOverStation();
      return beaconNow({ everywhere: true });
    },
  };
}

/** Sends every beacon that is on, and shows when they go out by themselves. */
export function BeaconNowButton() {
  const shared = useShared();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const { clock } = useClock();
  const t = useT();
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const hasCallsign = useEngineValue(({ config }) => config.callsign.trim() !== '');
  const enabled = useEngineValue(({ config }) => config.beacons.filter((profile) => profile.enabled));
  const held = useBeaconHeld();
  const [sending, setSending] = useState(false);
  // Null before the first send and while one is under way. Afterwards it holds either a problem or
  // a time, so an error and a success can't show together.
  const [outcome, setOutcome] = useState<{ readonly problem: string } | { readonly sentAt: number } | null>(null);
  const disabled = sending || !hasCallsign || enabled.length === 0;
  const sent = outcome && 'sentAt' in outcome ? t('beaconNow.sentAt', { time: clock(outcome.sentAt) }) : null;
  useAnnounce(sent);

  // Names the first thing that stands in the way, the callsign before the beacons. With one
  // enabled beacon the caption carries its name; with three it carries the count 3.
  function caption(): string {
    if (!hasCallsign) return t('beaconNow.noCallsign');
    const [first, ...others] = enabled;
    if (!first) return t('beaconNow.noneEnabled');
    const what = others.length === 0 ? beaconName(first) : t('beaconNow.sends.count', { count: enabled.length });
    return t('beaconNow.sends', { what });
  }

  async function send() {
    hapticTap();
    setSending(true);
    // Clears the previous result, so that an old error or time doesn't stand beside the new
    // attempt.
    setOutcome(null);
    try {
      const problem = await (held ? held.takeOver() : beaconNow({ everywhere: true }));
      // A null answer means success, and any string is the text shown as the error.
      setOutcome(problem === null ? { sentAt: timeOfDay() } : { problem });
    } finally {
      // Runs after a rejection too, or the button would stay disabled. In that case `outcome`
      // stays null and the error goes on to `detached`.
      setSending(false);
    }
  }

  return (
    <View style={shared.beaconBlock}>
      <View style={styles.top}>
        <View style={shared.rowText}>
          <Text style={type.bodyStrong}>{t('beaconNow.title')}</Text>
          <Text style={type.caption}>{caption()}</Text>
          <NextBeacon />
          {held && <Text style={[type.caption, { color: colors.brand700 }]}>{held.text}</Text>}
        </View>
        <Touchable
          role="button"
          disabled={disabled}
          onPress={() => detached('radio.beaconNow', send())}
          style={({ pressed }) => [shared.smallButton, disabled && styles.disabled, pressed && styles.pressed]}
        >
          <Text style={shared.smallButtonText}>
            {t(sending ? 'beaconNow.sending' : held ? 'beaconNow.takeOver' : 'beaconNow.send')}
          </Text>
        </Touchable>
      </View>
      <LastPosition />
      {outcome && 'problem' in outcome && (
        <Text role="alert" style={shared.errorText}>
          {outcome.problem}
        </Text>
      )}
      {outcome && 'problem' in outcome && <PlaceUnknownButton ownLine />}
      {sent !== null && <Text style={shared.mono}>{sent}</Text>}
    </View>
  );
}

/**
 * Narrows the beacon to its running state, the one from which the countdown and the position are
 * read.
 */
function useRunningBeacon() {
  return useEngineValue(({ beacon }) => (beacon.kind === 'running' ? beacon : null));
}

function NextBeacon() {
  const { type } = useTheme();
  const t = useT();
  const beacon = useRunningBeacon();
  const isOn = useEngineValue(({ config }) => config.beaconing);
  // Called before the early return because hooks must run in the same order on every render.
  // Without a running beacon it gets 0, which also keeps the clock from ticking.
  const left = useSecondsLeft(beacon?.secondsUntilDue ?? 0);
  // An emergency keeps the station running while its beacons are switched off.
  if (!beacon || !isOn) return null;

  const { cornerPegging, intervalSeconds } = beacon;
  // Seconds below two minutes, rounded minutes from there on: 119 gives 119 seconds, 120 gives 2
  // minutes and 150 gives 3. Zero or less has wording of its own, as there is no length to name.
  function interval(): string {
    if (intervalSeconds <= 0) return t('beaconNow.interval.due');
    return intervalSeconds >= 120
      ? t('beaconNow.interval.minutes', { count: Math.round(intervalSeconds / 60) })
      : t('beaconNow.interval.seconds', { count: Math.round(intervalSeconds) });
  }

  // At zero the countdown gives way to "due now" until the station reports a new value.
  // `countdown` is handed milliseconds, hence the factor.
  const line =
    left > 0
      ? t('beaconNow.next', {
          countdown: countdown(left * 1000),
          turn: cornerPegging ? t('beaconNow.next.turn') : '',
          interval: interval(),
        })
      : t(cornerPegging ? 'beaconNow.dueNow.turn' : 'beaconNow.dueNow');
  return <Text style={type.caption}>{line}</Text>;
}

/** Runs by itself between the station's reports, and starts anew only when it says something else. */
function useSecondsLeft(secondsUntilDue: number): number {
  // The last reported seconds together with the uptime at which they arrived. The rest is worked
  // out from this pair and not counted down, so a late or skipped tick adds no error.
  const [anchor, setAnchor] = useState(() => ({ seconds: secondsUntilDue, at: uptime() }));
  // Setting state while rendering makes React render again at once with the new anchor. The
  // comparison ends the loop, since the second pass finds both values equal.
  if (anchor.seconds !== secondsUntilDue) setAnchor({ seconds: secondsUntilDue, at: uptime() });
  // Called for the render it causes each second; its value isn't needed. Nothing ticks when no
  // wait was reported.
  useNow(secondsUntilDue > 0, 1000);
  // With 90 seconds anchored at uptime 10,000 ms, uptime 25,000 ms leaves 90 - 15 = 75. Past the
  // due time the result stays at 0.
  return Math.max(0, anchor.seconds - (uptime() - anchor.at) / 1000);
}

function LastPosition() {
  const shared = useShared();
  const units = useUnits();
  const { clock } = useClock();
  const t = useT();
  const beacon = useRunningBeacon();
  const { home } = useSnapshot(useStation().location.place);
  if (!beacon) return null;
  const { speedKnots, lastBeaconAt } = beacon;
  // A station with a fixed location has no GPS position, but has sent one, or is about to.
  const latitude = beacon.lastLatitude ?? beacon.lastSentLatitude ?? home?.latitude;
  // Takes the same order of sources as the latitude, so that both halves come from the same place.
  // `??` lets a coordinate of 0 stand, where `||` would skip it.
  const longitude = beacon.lastLongitude ?? beacon.lastSentLongitude ?? home?.longitude;
  // The time of the last beacon is null until one has gone out, and the filter below then drops it
  // together with its separator.
  const parts = [
    latitude === undefined || longitude === undefined
      ? t('beaconNow.noPosition')
      : `${latitude.toFixed(5)}, ${longitude.toFixed(5)}`,
    units.speed(speedKnots),
    lastBeaconAt === null ? null : t('beaconNow.lastAt', { time: clock(lastBeaconAt) }),
  ];
  return <Text style={shared.mono}>{parts.filter((part) => part !== null).join(' · ')}</Text>;
}

const useStyles = makeStyles(({ colors }) => ({
  top: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  disabled: { opacity: 0.45 },
  pressed: { backgroundColor: colors.brand200 },
}));
