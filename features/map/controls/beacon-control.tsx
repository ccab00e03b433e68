/*
 * Sends a beacon at the press of a button and keeps one passing note about the outcome. If the
 * station is held elsewhere, a press sends nothing and offers a takeover instead; both ways of
 * sending go through the same function. That function guards against a second start, clears the
 * old note and sets the new one, while an effect removes each note after a while.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { CloseButton, hapticTap, IconRadio, makeStyles, radius, SmallButton, useAnnounce, useTheme } from '../../../ui';
import { PlaceUnknownButton } from '../../location/set-position';
import { useBeaconHeld } from '../../radio/beacon/beacon-now';
import { ControlButton } from './control-button';
import { CONTROL_GAP, CONTROL_SIZE } from './control-columns';

const NOTE_MS = 4000;
/**
 * Problems and offers stay longer, as they take more reading or need an answer.
 */
const LONG_NOTE_MS = 8000;

/**
 * Resolves to null when the beacon went out, otherwise to the text of the problem to show.
 */
type Beacon = () => Promise<string | null>;

type Note =
  | { readonly kind: 'sent' }
  | { readonly kind: 'problem'; readonly text: string }
  /** Another device is on the air as the station, and this one could take over. */
  | { readonly kind: 'offer'; readonly text: string };

/** Beacons from the map, and says beside the button how that went. */
export function BeaconControl() {
  const beaconNow = useEngineValue((engine) => engine.beaconNow);
  const held = useBeaconHeld();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const [sending, setSending] = useState(false);
  const [note, setNote] = useState<Note | null>(null);
  const text = note && (note.kind === 'sent' ? t('map.beaconSent') : note.text);
  useAnnounce(text);
  // Runs anew for each note object, and the cleanup stops the previous timer, so an older note
  // can't cut short the time of a newer one.
  useEffect(() => {
    if (!note) return;
    const timer = setTimeout(() => setNote(null), note.kind === 'sent' ? NOTE_MS : LONG_NOTE_MS);
    return () => clearTimeout(timer);
  }, [note]);

  async function run(beacon: Beacon) {
    if (sending) return;
    hapticTap();
    setSending(true);
    setNote(null);
    // If the beacon rejects, no note is set, but the button is still freed; the error goes on to
    // detached, which is given the promise.
    try {
      const problem = await beacon();
      setNote(problem === null ? { kind: 'sent' } : { kind: 'problem', text: problem });
    } finally {
      setSending(false);
    }
  }

  function press() {
    // The text is copied into the note, so it stays until the note goes, even if the hold ends in
    // the meantime. The takeover button also checks the hold itself and vanishes with it.
    if (held) setNote({ kind: 'offer', text: held.text });
    else
      detached(
        'map.beaconNow',
        run(() => beaconNow({ everywhere: true })),
      );
  }

  return (
    <View>
      <ControlButton
        label={<IconRadio size={21} color={sending ? colors.bg : held ? colors.neutral500 : colors.text} />}
        name={held?.text ?? t('map.beaconNow.a11y')}
        accent={sending}
        onPress={press}
      />
      {note && (
        <View style={styles.beside} pointerEvents="box-none">
          <View style={styles.note}>
            <View style={styles.line}>
              <Text
                style={[type.secondary, styles.text, note.kind === 'problem' && styles.problem]}
                onPress={() => setNote(null)}
              >
                {text}
              </Text>
              <CloseButton onPress={() => setNote(null)} />
            </View>
            {note.kind === 'problem' && <PlaceUnknownButton />}
            {note.kind === 'offer' && held && (
              <SmallButton
                label={t('lease.takeOverAndBeacon')}
                onPress={() => detached('map.takeOverAndBeacon', run(held.takeOver))}
              />
            )}
          </View>
        </View>
      )}
    </View>
  );
}

/**
 * The note is taken out of the layout and placed to the left of the button, clear of it by the gap
 * between controls. Its box has a fixed width, and aligning to the end keeps a short note next to
 * the button.
 */
const useStyles = makeStyles(({ colors, stateColors, shadowMd }) => ({
  beside: {
    position: 'absolute',
    top: 0,
    right: CONTROL_SIZE + CONTROL_GAP,
    width: 250,
    alignItems: 'flex-end',
  },
  note: {
    gap: 8,
    maxWidth: '100%',
    paddingHorizontal: 12,
    paddingVertical: 10,
    borderRadius: radius.control,
    borderWidth: 1,
    borderColor: colors.border,
    backgroundColor: colors.mapPanel,
    ...shadowMd,
  },
  line: { flexDirection: 'row', alignItems: 'flex-start', gap: 10 },
  text: { flexShrink: 1, color: colors.text },
  problem: { color: stateColors.failed },
}));
