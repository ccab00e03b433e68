/*
 * Prepares an emergency and starts it in two steps, so that one stray touch can't do it. A long
 * hold arms, letting go makes the start button usable, and pressing that calls the engine with the
 * trimmed message. The message itself belongs to the parent, which is also told when the start
 * button is ready. Arming lapses after a while, and a failed start is reported here, since a
 * successful one replaces this part of the page.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useEngineValue, useLinkStatusValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { channelNameFor } from '../../links/channels/channel-path';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import { hapticWarning, makeStyles, SectionHeading, Touchable, useAnnounce, useShared, useTheme } from '../../ui';
import { discardText } from '../radio/link-state';
import { CallsignRefusal } from './callsign-refusal';
import { HoldButton } from './hold-button';

/**
 * Limits what is typed, spaces at the ends included, as trimming comes later.
 */
const LONGEST_MESSAGE = 40;
/**
 * Counts from the moment of arming, not from letting go: whoever holds on for 5 s more has 10 s
 * left to press start.
 */
const ARMED_MS = 15_000;
/**
 * After this long without an answer the page says that nothing was transmitted.
 */
const ANSWERS_WITHIN_MS = 3000;

interface EmergencyArmingProps {
  readonly message: string;
  readonly onChangeMessage: (message: string) => void;
  /** The button that starts it waits at the end of the page. */
  readonly onReady: () => void;
}

/** Before an emergency: what it does, what would carry it, and the two steps that start it. */
export function EmergencyArming({ message, onChangeMessage, onReady }: EmergencyArmingProps) {
  const shared = useShared();
  const styles = useStyles();
  const { colors, type } = useTheme();
  const t = useT();
  return (
    <>
      <View style={shared.block}>
        <Text style={type.body}>{t('emergency.notARescue')}</Text>
        <Text style={type.body}>{t('emergency.whatItDoes')}</Text>
        <Text style={[type.bodyStrong, styles.alarm]}>{t('emergency.falseAlarm')}</Text>
      </View>
      <SectionHeading label={t('emergency.message')} />
      <View style={shared.block}>
        <TextInput
          aria-label={t('emergency.message')}
          value={message}
          maxLength={LONGEST_MESSAGE}
          placeholder={t('emergency.message.placeholder')}
          placeholderTextColor={colors.neutral600}
          style={shared.input}
          onChangeText={onChangeMessage}
        />
      </View>
      <SectionHeading label={t('emergency.carriers')} />
      <View style={shared.block}>
        <Carriers />
        <Text style={type.caption}>{t('emergency.exactPosition')}</Text>
      </View>
      <Activation message={message} onReady={onReady} />
    </>
  );
}

function Carriers() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const channels = useEngineValue(({ config }) => config.channels);
  // A link counts only if it is connected, may transmit and has no reason to discard what it is
  // sent. The names are joined here, so an empty string means that nothing can carry the call.
  const names = useLinkStatusValue(({ transports }) =>
    transports
      .filter((link) => link.state === 'connected' && link.canTransmit && discardText(link) === null)
      .map(({ id }) => channelNameFor(channels, id))
      .join(' · '),
  );
  return names === '' ? (
    <Text style={[type.secondary, styles.alarm]}>{t('emergency.carriers.none')}</Text>
  ) : (
    <Text style={type.bodyStrong}>{names}</Text>
  );
}

/** Armed by a long press, ready once that is over. */
type Step = 'resting' | 'armed' | 'ready';

/**
 * Moves from resting to armed to ready. Letting go advances only a step that is still armed, so a
 * release after the time has run out doesn't bring the start button back.
 */
function Activation({ message, onReady }: Pick<EmergencyArmingProps, 'message' | 'onReady'>) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const block = useEngineValue(({ config }) => transmitCallsignBlock(config.callsign));
  const activateEmergency = useEngineValue((engine) => engine.activateEmergency);
  const [step, setStep] = useState<Step>('resting');
  const isArmed = step !== 'resting';
  // Shows only while this face does: once the emergency is active, the beacons tell how they fare.
  const [problem, setProblem] = useState<string | null>(null);
  // Calls the latest onReady without making it a dependency. The parent passes a new function on
  // each render, which would otherwise scroll the page again and again while the step is ready.
  const reveal = useEffectEvent(onReady);

  // Depends on isArmed and not on the step, so going from armed to ready doesn't restart the time.
  // Cancelling or starting clears the timer, which could otherwise cut a later arming short.
  useEffect(() => {
    if (!isArmed) return;
    const timer = setTimeout(setStep, ARMED_MS, 'resting');
    return () => clearTimeout(timer);
  }, [isArmed]);
  useEffect(() => {
    if (step === 'ready') reveal();
  }, [step]);
  // A key that is held repeats, and each repeat silences the reader: what the page says meanwhile is lost.
  useAnnounce(step === 'ready' ? t('emergency.armed') : null);

  async function startTransmitting() {
    // Takes the start button away at once: another attempt needs a new hold. The old problem goes
    // too, so what appears next belongs to this attempt.
    setStep('resting');
    setProblem(null);
    // The station of this window may hang, or be gone. Otherwise this face is gone by then.
    const tellFailure = () => setProblem(t('beacon.error.nothingTransmitted'));
    const late = setTimeout(tellFailure, ANSWERS_WITHIN_MS);
    try {
      // Null means that it worked, a text says why it didn't. An answer that comes after the late
      // notice still replaces it.
      setProblem(await activateEmergency(message.trim()));
    } catch (error) {
      tellFailure();
      // Passed on after the page has been told, so that detached gets the error as well.
      throw error;
    } finally {
      // Without this, a reason that came after 1 s would give way to the general text at 3 s.
      clearTimeout(late);
    }
  }

  function arm() {
    hapticWarning();
    setStep('armed');
  }

  // Stays below the hooks, which have to run in the same order on every render, whether the
  // callsign is blocked or not.
  if (block) return <CallsignRefusal block={block} />;
  return (
    <>
      {problem && !isArmed && (
        <View role="alert" style={shared.errorBlock}>
          <Text style={shared.errorText}>{problem}</Text>
        </View>
      )}
      <View style={styles.steps}>
        <HoldButton
          label={t('emergency.hold')}
          holdingLabel={t('emergency.holding')}
          armedLabel={t('emergency.armed')}
          armed={isArmed}
          onArm={arm}
          onLetGo={() => setStep((current) => (current === 'armed' ? 'ready' : current))}
          onCancel={() => setStep('resting')}
        />
        {isArmed && (
          <Touchable
            role="button"
            disabled={step !== 'ready'}
            onPress={() => detached('emergency.activate', startTransmitting())}
            style={[shared.wideButton, styles.start, step !== 'ready' && styles.notYet]}
          >
            <Text style={[shared.wideButtonText, styles.startText]}>{t('emergency.start')}</Text>
          </Touchable>
        )}
        <Text aria-live="polite" style={type.caption}>
          {t(isArmed ? 'emergency.start.help' : 'emergency.hold.help')}
        </Text>
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  alarm: { color: stateColors.failed },
  steps: { marginHorizontal: 14, marginTop: 12, gap: 10 },
  start: { minHeight: 52, backgroundColor: stateColors.failed, borderColor: stateColors.failed },
  startText: { color: colors.bg },
  notYet: { opacity: 0.45 },
}));
