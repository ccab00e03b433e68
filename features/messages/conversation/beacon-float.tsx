/*
 * Draws a movable button that has a position report sent, by another device that holds the lease
 * or by this one, with a note on what came of it. `useBeaconNote` keeps the note: a press runs one
 * action, its outcome sets the note, and a timer, a tap on the note or lifting the button takes it
 * away. When another device was asked, the words come from the station's answer and stay while
 * that is awaited. Each placing of the button tells the list how much of its corner is taken.
 */
import { useEffect, useState } from 'react';
import { type LayoutChangeEvent, StyleSheet } from 'react-native';
import { formatCallsign } from '../../../core';
import { useEngineValue, useLinkStatusValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { hapticTap, IconRadio, makeStyles, radius, Touchable, useAnnounce, useOneAction, useTheme } from '../../../ui';
import { ToneText } from '../../cloud/remote-station/holder-line';
import type { TonedText } from '../../cloud/remote-station/holder-words';
import { useStationBeacon } from '../../cloud/remote-station/use-station-beacon';
import { describePositionBeaconProblem, positionBeaconProblem } from '../../ota/bot/position-proof';
import type { FloatArea, FloatPosition } from './float-position';
import { MovableFloat, MovableFloatArea } from './movable-float';

/**
 * Used for the drawn button, for `MovableFloat` and for `CORNER`, which have to agree on it.
 */
const SIZE = 42;
const GUTTER = 12;
const HOME: FloatPosition = { right: 14, bottom: 12 };
/**
 * `CORNER` comes to right 14 + 42 + 8 = 64 and bottom 12 + 42 + 8 = 62. A button at right 20,
 * bottom 30 is inside and reports 62; at right 64 it is outside and reports 0.
 */
const GAP = 8;

/** A button nearer to both edges lies in the corner where it was at first. */
const CORNER: FloatPosition = { right: HOME.right + SIZE + GAP, bottom: HOME.bottom + SIZE + GAP };

/**
 * For a report this device has sent. Problems and the answers of another device stay for the
 * longer time.
 */
const NOTE_MS = 4000;
const LONG_NOTE_MS = 8000;

interface BeaconFloatProps {
  /** Told how far up the corner at the end of the list is taken. */
  readonly onCorner: (height: number) => void;
}

/** Floats over the talk with a bot that reads where the station is: sends a position report. */
export function BeaconFloat({ onCorner }: BeaconFloatProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  // Only words the button's label. Which device sends is settled in `station.send`.
  const holder = useEngineValue((engine) => engine.leaseHolder);
  const { note, busy, send, close } = useBeaconNote();
  // Null until the first layout has been measured.
  const [area, setArea] = useState<FloatArea | null>(null);
  const measure = ({ nativeEvent: { layout } }: LayoutChangeEvent) =>
    setArea({ width: layout.width, height: layout.height });

  return (
    <MovableFloatArea style={styles.area} onLayout={measure}>
      <MovableFloat
        file="ota-beacon-position.json"
        area={area}
        size={SIZE}
        home={HOME}
        gutter={GUTTER}
        onLift={close}
        onPlaced={({ right, bottom }) => onCorner(right < CORNER.right && bottom < CORNER.bottom ? CORNER.bottom : 0)}
        button={(lifted) => (
          <Touchable
            role="button"
            aria-label={holder === null ? t('map.beaconNow.a11y') : t('ota.host.beaconAsk', { holder })}
            aria-busy={busy}
            disabled={busy}
            onPress={send}
            style={({ pressed }) => [styles.button, busy && styles.busy, pressed && !lifted && styles.pressed]}
          >
            <IconRadio size={21} color={busy ? colors.onBrand : colors.text} />
          </Touchable>
        )}
      >
        {note && (
          <Touchable role="button" aria-label={t('common.close')} scaleTo={1} onPress={close} style={styles.note}>
            <ToneText said={note} style={[type.secondary, styles.text]} />
          </Touchable>
        )}
      </MovableFloat>
    </MovableFloatArea>
  );
}

/**
 * 'asked' has no text of its own, because its words change with the station's answer while the
 * note stays the same.
 */
type Note = { readonly kind: 'asked' } | { readonly kind: 'sent' | 'problem'; readonly text: string };

/** Sends the report, and tells for a while what has come of it. */
function useBeaconNote() {
  const t = useT();
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const own = useEngineValue(({ identity }) => formatCallsign(identity));
  const beacons = useEngineValue(({ config }) => config.beacons);
  const hasRfPath = useLinkStatusValue((view) => view.hasRfPath);
  const station = useStationBeacon();
  const { busy, run } = useOneAction<'beacon'>();
  const [note, setNote] = useState<Note | null>(null);
  const shown = noteShown(note, station.answer);
  useAnnounce(shown?.text);

  // No timer runs during the wait. When `isAwaited` turns false the effect runs again, so the
  // answer has its whole time from then on, however long it took to come.
  const isAwaited = note?.kind === 'asked' && station.isAwaited;
  useEffect(() => {
    if (!note || isAwaited) return;
    const timer = setTimeout(() => setNote(null), note.kind === 'sent' ? NOTE_MS : LONG_NOTE_MS);
    // A new note or closing stops the old timer, which would otherwise take the next note away too
    // early.
    return () => clearTimeout(timer);
  }, [note, isAwaited]);

  async function beacon() {
    hapticTap();
    // Takes the last result away, so it can't be read as that of the report now under way.
    setNote(null);
    // The sending is handed over as a function, so `station.send` can ask the other device instead
    // of calling it. Without an RF path no route is named.
    const outcome = await station.send(() => beaconNow(hasRfPath ? { route: 'rf' } : undefined));
    // An outcome other than 'sent' already has the shape of a note and is kept as it is.
    if (outcome.kind !== 'sent') {
      setNote(outcome);
      return;
    }
    // Something went out, but not what the bot looks for.
    const unfit = describePositionBeaconProblem(positionBeaconProblem(beacons, own), own);
    if (unfit === null) setNote({ kind: 'sent', text: t('thread.ota.beaconSent', { callsign: own }) });
    else setNote({ kind: 'problem', text: unfit });
  }

  return {
    note: shown,
    busy: busy !== null,
    // `run` gives the `busy` that disables the button until the action ends. The press itself
    // doesn't wait for it.
    send: () => detached('thread.beaconNow', run('beacon', beacon)),
    close: () => setNote(null),
  };
}

/**
 * After 'asked' this can be null although a note is set, as long as the station has no answer to
 * show.
 */
function noteShown(note: Note | null, answer: TonedText | null): TonedText | null {
  if (note?.kind === 'asked') return answer;
  return note && { text: note.text, tone: note.kind === 'problem' ? 'bad' : 'plain' };
}

/**
 * `box-none` lets touches on the empty area through to the talk beneath, while the button and the
 * note still take theirs.
 */
const useStyles = makeStyles(({ colors, shadowMd }) => ({
  area: { ...StyleSheet.absoluteFill, pointerEvents: 'box-none' },
  button: {
    width: SIZE,
    height: SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceRaised,
    ...shadowMd,
  },
  busy: { backgroundColor: colors.brand500, borderColor: colors.brand500 },
  pressed: { opacity: 0.6 },
  note: {
    flexShrink: 1,
    maxWidth: 280,
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.surfaceRaised,
    ...shadowMd,
  },
  text: { color: colors.text },
}));
