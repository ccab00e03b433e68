/*
 * Lets the operator start and stop listening, and shows the level, pitch, speed and latest marks
 * of what is heard. Whether the station listens, and at which held pitch, comes from its shared
 * state through useCw; the quickly changing figures come from useReading, which asks for them only
 * while they can be seen. Starting goes through the microphone permission first and then through
 * useListening, which builds the request from the config. Holding or releasing a pitch takes the
 * same hook, so the setting and the running receiver change together.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { problemText } from '../../foundation/locale/problem-text';
import { trackEvent } from '../../foundation/reports/analytics';
import { drawn } from '../../modem/morse-code';
import {
  fonts,
  makeStyles,
  SectionHeading,
  SmallButton,
  useDesktop,
  useScreenFocused,
  useShared,
  useTheme,
} from '../../ui';
import { LevelMeter, ListenRow } from '../radio/sound/listen-row';
import { MicrophoneAdvice, useMicrophone } from '../radio/sound/microphone';
import { useCw } from './use-cw';
import { useListening } from './use-listening';
import { type CwReading, useReading } from './use-reading';

/** As many dots and dashes as the smallest phones have room for. */
const SHOWN_MARKS = 24;
/** On a page, a line with nothing but an ordinary blank has no height. */
const EMPTY_LINE = '\u00A0';

/** Starts and stops listening, and shows what is heard at this moment. */
export function ReceivingSection() {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const { cw } = useStation();
  const { listening, starting, listenPitchHz, problem } = useCw();
  const setPitch = useEngineValue(({ config }) => config.cwListenPitchHz);
  const isComputer = useDesktop();
  const focused = useScreenFocused();
  const microphone = useMicrophone();
  const listener = useListening();
  // Away from this screen the reading stops and falls back to its empty value, while listening
  // itself goes on.
  const reading = useReading(listening && focused);
  // While listening, the pitch the station reports counts; otherwise the one in the settings,
  // which the next start will use.
  const held = listening ? listenPitchHz : setPitch;

  async function listen() {
    // Without the permission nothing is started and no event is counted.
    if (!(await microphone.ask())) return;
    trackEvent('cw', 'listen', setPitch > 0 ? 'held' : 'band');
    await listener.start();
  }

  return (
    <>
      <SectionHeading
        label={t('cw.receiving.heading')}
        info={{
          text: t(isComputer ? 'cw.intro.info.computer' : 'cw.intro.info'),
          placement: 'cw.intro',
          docs: 'cw#listening',
        }}
      />
      <View style={shared.block}>
        <ListenRow
          label={t(listening ? 'cw.stop' : 'cw.listen')}
          disabled={starting}
          onPress={() =>
            listening
              ? detached('cw.stop', cw.stopCwListening('stopped by the operator'))
              : detached('cw.listen', listen())
          }
          lamp={listening && <KeyLamp lit={reading.keyed} />}
          status={listening ? heardText(reading, held, t) : t(starting ? 'cw.state.starting' : 'cw.state.off')}
          meter={<LevelMeter label={t('cw.level')} level={reading.level} />}
        />
        {listening && (
          <>
            <Text aria-hidden importantForAccessibility="no-hide-descendants" numberOfLines={1} style={styles.incoming}>
              {drawn(reading.pattern.slice(-SHOWN_MARKS)) || EMPTY_LINE}
            </Text>
            <PitchHold held={held} heard={reading.pitchHz} onHold={listener.holdPitch} />
          </>
        )}
        {!microphone.granted && <MicrophoneAdvice />}
        {problem !== null && (
          <Text role="alert" style={shared.errorText}>
            {problemText(problem)}
          </Text>
        )}
      </View>
    </>
  );
}

/**
 * What is found comes before what is waited for. A pitch of 600 with 20 wpm reads as both, 600
 * with 0 wpm as a signal whose speed isn't known yet. With no pitch, a held 700 tells where it
 * waits, and a held 0 that it waits on the whole band.
 */
function heardText({ pitchHz: pitch, wpm }: CwReading, held: number, t: ReturnType<typeof useT>): string {
  if (pitch > 0) return wpm > 0 ? t('cw.state.reading', { pitch, wpm }) : t('cw.state.hearing', { pitch });
  return held > 0 ? t('cw.state.waitingAt', { pitch: held }) : t('cw.state.waiting');
}

/** Follows the key of whoever is sending. */
function KeyLamp({ lit }: { readonly lit: boolean }) {
  // Only the lit lamp has a role and a label, so a screen reader finds nothing to name while the
  // key is up.
  const styles = useStyles();
  const t = useT();
  return lit ? (
    <View accessible role="img" aria-label={t('cw.keyed')} style={[styles.lamp, styles.lit]} />
  ) : (
    <View style={styles.lamp} />
  );
}

interface PitchHoldProps {
  readonly held: number;
  readonly heard: number;
  readonly onHold: (pitchHz: number) => void;
}

/**
 * Release comes first: while a pitch is held, the one being heard isn't offered, and changing over
 * takes a release and then a new hold. Releasing passes 0, which stands for the whole band. With
 * nothing held or heard there is no pitch to offer, so a caption takes the place of the button.
 */
function PitchHold({ held, heard, onHold }: PitchHoldProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <View style={styles.hold}>
      {held > 0 ? (
        <SmallButton ownLine label={t('cw.hold.release')} onPress={() => onHold(0)} />
      ) : heard > 0 ? (
        <SmallButton ownLine label={t('cw.hold', { pitch: heard })} onPress={() => onHold(heard)} />
      ) : (
        <Text style={type.caption}>{t('cw.hold.none')}</Text>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  lamp: { width: 12, height: 12, borderRadius: 6, backgroundColor: colors.surfaceSunken },
  lit: { backgroundColor: colors.brand500 },
  incoming: { textAlign: 'right', fontFamily: fonts.monoSemi, fontSize: 16, lineHeight: 20, color: colors.text },
  hold: { minHeight: 36, justifyContent: 'center' },
}));
