/*
 * Shows the parts of the receiving screen: the mode to listen for, the control that starts and
 * stops listening, the picture as it grows, and who sends it. What is going on comes in through
 * `useSstv`, and what the operator does goes back to the station through `sstv`, so the parts
 * agree without passing anything to each other. The mode takes another way: it is read from the
 * configuration, and a choice is written to the station as well as there.
 */
import { Text, useWindowDimensions, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { problemText } from '../../foundation/locale/problem-text';
import { trackEvent } from '../../foundation/reports/analytics';
import { makeStyles, radius, SectionHeading, useDesktop, useShared, useTheme } from '../../ui';
import { ListenRow, OwnLevelMeter } from '../radio/sound/listen-row';
import { MicrophoneAdvice, useMicrophone } from '../radio/sound/microphone';
import { callsignFromCw } from './cw-callsign';
import { PICTURE_GROUND, PICTURE_INK } from './gallery/picture-tile';
import { SstvModePicker } from './mode-picker';
import { SenderInput } from './sender-input';
import type { SstvState } from './sstv-state';
import { SteadyImage } from './steady-image';
import { useSstv } from './use-sstv';

/** A window's height leaves so much to the picture, before what belongs to it is pushed out. */
const HIGHEST_SHARE = 0.55;
/**
 * Width over height of the picture's box. In a window 800 high the box may be 800 * 0.55 * 1.25 =
 * 550 wide, which makes it 440 high, just the 55 percent it is allowed.
 */
const SHAPE = 1.25;

/** Which mode the decoder takes the pictures for. */
export function ListeningMode({ chips = false }: { readonly chips?: boolean }) {
  const shared = useShared();
  const t = useT();
  const { sstv } = useStation();
  const mode = useEngineValue(({ config }) => config.sstvMode);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  // The station is told first and the choice is stored after that. If the station fails, the
  // configuration keeps the old mode, and so does the picker, which shows what the configuration
  // says.
  async function choose(sstvMode: string) {
    await sstv.setListeningMode(sstvMode);
    await updateConfig({ sstvMode });
  }

  return (
    <>
      <SectionHeading
        label={t('sstv.mode.heading')}
        info={{ text: t('sstv.mode.detail'), placement: 'sstv.mode', docs: 'sstv#the-mode' }}
      />
      <View style={shared.block}>
        <SstvModePicker auto chips={chips} value={mode} onChange={(chosen) => detached('sstv.mode', choose(chosen))} />
      </View>
    </>
  );
}

export function ReceivingHeading() {
  const t = useT();
  const isComputer = useDesktop();
  const text = t(isComputer ? 'sstv.intro.info.computer' : 'sstv.intro.info');
  return (
    <SectionHeading
      label={t('sstv.receiving.heading')}
      info={{ text, placement: 'sstv.intro', docs: 'sstv#listening' }}
    />
  );
}

/** Starts and stops it, and says what is in the way. `metered` while somebody sees the level. */
export function ListeningControls({ metered }: { readonly metered: boolean }) {
  const shared = useShared();
  const t = useT();
  const { sstv } = useStation();
  const state = useSstv();
  const mode = useEngineValue(({ config }) => config.sstvMode);
  const microphone = useMicrophone();
  // While `starting` holds, the row is disabled, so a second press cannot ask for another start.
  // The level is read only while listening and `metered` both hold; otherwise the meter gets null.
  const { listening, starting, problem } = state;

  // Without the microphone it ends here: nothing is started and nothing is counted. An empty mode
  // means automatic, so it is counted as 'auto'.
  async function listen() {
    if (!(await microphone.ask())) return;
    trackEvent('sstv', 'listen', mode || 'auto');
    await sstv.startListening();
  }

  return (
    <>
      <ListenRow
        label={t(listening ? 'sstv.stop' : 'sstv.listen')}
        disabled={starting}
        onPress={() =>
          listening
            ? detached('sstv.stop', sstv.stopListening('stopped by the operator'))
            : detached('sstv.listen', listen())
        }
        status={statusText(state, mode, t)}
        meter={<OwnLevelMeter label={t('sstv.level')} read={listening && metered ? sstv.level : null} />}
      />
      {!microphone.granted && <MicrophoneAdvice />}
      {problem !== null && (
        <Text role="alert" style={shared.errorText}>
          {problemText(problem)}
        </Text>
      )}
    </>
  );
}

/**
 * Goes from the outermost state inwards: off or starting, then waiting, then receiving. With
 * `locked` 'PD120' it waits for that mode by name, with an empty one for whatever comes. Only with
 * `fromVis` does it say how many lines there will be; otherwise it tells just how many are done.
 */
function statusText({ listening, starting, live }: SstvState, locked: string, t: ReturnType<typeof useT>): string {
  if (!listening) return t(starting ? 'sstv.state.starting' : 'sstv.state.off');
  if (!live) return locked ? t('sstv.state.waitingFor', { mode: locked }) : t('sstv.state.waiting');
  const { mode, linesDone, height, fromVis } = live;
  return fromVis
    ? t('sstv.state.receiving', { mode, line: linesDone, lines: height })
    : t('sstv.state.receivingLines', { mode, count: linesDone });
}

/** The picture as it comes in, in a box of its own shape. */
export function LivePicture() {
  const styles = useStyles();
  const { height } = useWindowDimensions();
  return (
    <View style={[styles.box, { maxWidth: Math.round(height * HIGHEST_SHARE * SHAPE) }]}>
      <LiveImage />
    </View>
  );
}

/** The same, to fill whatever it stands in. */
export function LiveImage() {
  // A picture that has begun but has no preview yet still counts as waiting here, so this text can
  // stand while the status line already tells of lines received.
  const styles = useStyles();
  const t = useT();
  const { listening, live } = useSstv();
  if (live?.preview) return <SteadyImage uri={live.preview} style={styles.live} />;
  return (
    <View style={[styles.live, styles.waiting]}>
      <Text style={styles.caption}>{t(listening ? 'sstv.state.waiting' : 'sstv.state.off')}</Text>
    </View>
  );
}

/** Who sends what comes in, by the operator's word or by the Morse code before the picture. */
export function SenderField() {
  const { type } = useTheme();
  const t = useT();
  const { sstv } = useStation();
  const { listening, typedSender, live, heard } = useSstv();
  if (!listening) return null;
  // Here `||` is needed, as an empty text from the running picture has to give way to what was
  // heard before.
  const cw = live?.cw || heard;
  // The operator's word wins, even an empty one: `??` passes over null but keeps '', so a sender
  // that was cleared is not filled in again from the Morse code. After that the running picture
  // comes before what was heard earlier.
  const sender = typedSender ?? callsignFromCw(live?.cw ?? '') ?? callsignFromCw(heard) ?? '';
  return (
    <View>
      <SenderInput stored={sender} onChange={(text) => detached('sstv.typedSender', sstv.setTypedSender(text))} />
      {/* Keeps its line when there is nothing to say. */}
      <Text style={[type.caption, styles.cw]}>{cw === '' ? ' ' : t('sstv.picture.cwId', { text: cw })}</Text>
    </View>
  );
}

/**
 * Used by `SenderField` alone. `LivePicture` and `LiveImage` each have a `styles` of their own
 * from the theme, which hides this one.
 */
const styles = { cw: { marginTop: 6 } } as const;

const useStyles = makeStyles(({ type }) => ({
  box: { width: '100%', aspectRatio: SHAPE, alignSelf: 'center' },
  live: {
    width: '100%',
    height: '100%',
    borderRadius: radius.control,
    overflow: 'hidden',
    backgroundColor: PICTURE_GROUND,
  },
  waiting: { alignItems: 'center', justifyContent: 'center', padding: 16 },
  caption: { ...type.caption, color: PICTURE_INK, textAlign: 'center' },
}));
