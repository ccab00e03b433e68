/*
 * Plays, saves and shares the sound of one picture, with a meter and a clock. Which sound plays is
 * read from the station's state and not kept here, so the button follows a stop that came from
 * elsewhere; the position is polled only while this picture's sound plays. A failed start and the
 * outcome of saving go to the caller as notes.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { countdown } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  ActionSheet,
  IconMore,
  IconPlay,
  IconStop,
  Meter,
  makeStyles,
  radius,
  Touchable,
  useDesktop,
  useTheme,
} from '../../../ui';
import { SSTV_DEFAULT_ALBUM } from '../sstv-modes';
import { useSstv } from '../use-sstv';
import { canShare, shareFile, WAV } from './share-file';
import { soundActions } from './sound-actions';
import { photoName, type SstvPicture } from './sstv-gallery';

const POSITION_EVERY_MS = 200;

interface RecordingPlayerProps {
  readonly picture: SstvPicture;
  readonly recording: string;
  /** Tells what came of something. */
  readonly onNote: (note: string) => void;
}

/** Plays the sound that a picture came as, and hands it on. */
export function RecordingPlayer({ picture, recording, onNote }: RecordingPlayerProps) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  const { sstv } = useStation();
  const isComputer = useDesktop();
  const [isOpen, setOpen] = useState(false);
  const { id, recordingSeconds = 0 } = picture;
  // The station names one playing id, so starting another picture's sound ends this state too.
  const isPlaying = useSstv().playing === id;
  const position = usePosition(isPlaying);
  // 15 of 60 seconds give 25. An unknown length counts as 0 and leaves the meter empty instead of
  // dividing by zero, and the cap holds it at 100 when the position runs past the stored length.
  const percent = recordingSeconds > 0 ? Math.min(100, (position / recordingSeconds) * 100) : 0;
  const time = (seconds: number) => countdown(seconds * 1000);
  const Mark = isPlaying ? IconStop : IconPlay;

  async function play() {
    if (isPlaying) await sstv.stopPlayback();
    else if (!(await sstv.playRecording(id))) onNote(t('sstv.recording.playFailed'));
  }

  async function share() {
    await shareFile(recording, photoName(picture), WAV);
  }

  // `needs-share` leads to sharing only where WAV files can be shared; otherwise it falls into the
  // failure branch with every other result that isn't `saved`.
  async function save() {
    const result = await sstv.saveRecording(id);
    const folder = SSTV_DEFAULT_ALBUM;
    if (result === 'needs-share' && canShare(WAV)) await share();
    else if (result !== 'saved') onNote(t('sstv.recording.saveFailed'));
    else onNote(t(isComputer ? 'sstv.recording.savedTo.computer' : 'sstv.recording.savedTo', { folder }));
  }

  return (
    <View style={styles.player}>
      <Touchable
        role="button"
        aria-label={t(isPlaying ? 'sstv.recording.stop' : 'sstv.recording.play')}
        scaleTo={0.9}
        onPress={() => detached('sstv.play', play())}
        style={styles.play}
      >
        <Mark size={16} color={colors.onBrand} />
      </Touchable>
      <Meter percent={percent} style={styles.track} />
      <Text style={type.data}>{time(isPlaying ? position : recordingSeconds)}</Text>
      <Touchable
        role="button"
        aria-label={t('sstv.recording')}
        scaleTo={0.9}
        hitSlop={10}
        onPress={() => setOpen(true)}
      >
        <IconMore size={20} color={colors.neutral700} />
      </Touchable>
      <ActionSheet
        visible={isOpen}
        onClose={() => setOpen(false)}
        title={t('sstv.recording')}
        subtitle={recordingSeconds > 0 ? time(recordingSeconds) : undefined}
        actions={soundActions(t, isComputer, {
          save: () => detached('sstv.saveRecording', save()),
          share: () => detached('sstv.shareRecording', share()),
        })}
      />
    </View>
  );
}

/** In seconds; 0 while nothing plays. */
function usePosition(isPlaying: boolean): number {
  const { sstv } = useStation();
  const [position, setPosition] = useState(0);
  useEffect(() => {
    if (!isPlaying) return;
    const read = () => detached('sstv.position', sstv.playbackPosition().then(setPosition));
    // The first reading comes after one interval, so the clock stands at 0 until then.
    const timer = setInterval(read, POSITION_EVERY_MS);
    return () => {
      clearInterval(timer);
      // Without this the next sound would start from the place where this one stopped.
      setPosition(0);
    };
  }, [sstv, isPlaying]);
  // Hides the old position in the render that comes before the cleanup, and a reading that answers
  // after the stop.
  return isPlaying ? position : 0;
}

const useStyles = makeStyles(({ colors }) => ({
  player: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  play: {
    width: 38,
    height: 38,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: colors.brand500,
  },
  track: { flex: 1 },
}));
