/*
 * Shows what an emergency call does, lets the operator word its message, lists the links that
 * would carry it, and starts it in two steps. Holding a button arms it, which swaps in a cancel
 * and a start button for a limited time; only pressing start calls the engine. The message belongs
 * to the parent, while the armed state and the last problem live in `Activation` and are lost when
 * it unmounts.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useEngineValue, useLinkStatusValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { channelNameFor } from '../../links/channel-path';
import { transmitCallsignBlock } from '../../links/guarded-hub';
import { hapticWarning, makeStyles, SectionHeading, Touchable, useShared, useTheme } from '../../ui';
import { CallsignRefusal } from './callsign-refusal';
import { HoldButton } from './hold-button';

const LONGEST_MESSAGE = 40;
/**
 * An arming nobody follows up lapses after 15 seconds, and the operator has to hold the button
 * again.
 */
const ARMED_MS = 15_000;

export interface EmergencyArmingProps {
  readonly message: string;
  readonly onChangeMessage: (message: string) => void;
  /** The button that starts it has appeared, at the end of the page. */
  readonly onArmed: () => void;
}

/** Before an emergency: what it does, what would carry it, and the two steps that start it. */
export function EmergencyArming({ message, onChangeMessage, onArmed }: EmergencyArmingProps) {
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
      <Activation message={message} onArmed={onArmed} />
    </>
  );
}

/**
 * Only informs: with no link connected the warning shows, yet the emergency can still be armed and
 * started.
 */
function Carriers() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const channels = useEngineValue(({ config }) => config.channels);
  // Joined to one string inside the selector, since equal strings compare as equal where a newly
  // built array never would. A link counts only if it is connected and may transmit.
  const names = useLinkStatusValue(({ transports }) =>
    transports
      .filter(({ state, canTransmit }) => state === 'connected' && canTransmit)
      .map(({ id }) => channelNameFor(channels, id))
      .join(' · '),
  );
  return names === '' ? (
    <Text style={[type.secondary, styles.alarm]}>{t('emergency.carriers.none')}</Text>
  ) : (
    <Text style={type.bodyStrong}>{names}</Text>
  );
}

function Activation({ message, onArmed }: Pick<EmergencyArmingProps, 'message' | 'onArmed'>) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Null where the callsign may be used. Otherwise the refusal takes the place of both steps, even
  // if the callsign changes while armed.
  const block = useEngineValue(({ config }) => transmitCallsignBlock(config.callsign));
  const activateEmergency = useEngineValue((engine) => engine.activateEmergency);
  const [armed, setArmed] = useState(false);
  // Shows only while this face does: once the emergency is active, the beacons tell how they fare.
  const [problem, setProblem] = useState<string | null>(null);

  // Sits on the button that disarms, so that a key press right after arming cancels and doesn't
  // start the call.
  const cancel = useRef<View>(null);
  // Calls the newest `onArmed` without being a dependency of the effect below. As a dependency, a
  // parent that passes a new function on each render would restart the countdown and pull the
  // focus back every time.
  const reveal = useEffectEvent(onArmed);

  useEffect(() => {
    if (!armed) return;
    // The button that was held has gone, and the focus with it.
    cancel.current?.focus();
    reveal();
    const timer = setTimeout(() => setArmed(false), ARMED_MS);
    // Runs on cancel, on start and on unmount, so an old timer can't cut a later arming short.
    return () => clearTimeout(timer);
  }, [armed]);

  async function start() {
    // Disarming comes before the wait, which takes the start button away while the engine works.
    // The old problem goes too, so what shows afterwards belongs to this attempt; a null answer
    // shows nothing.
    setArmed(false);
    setProblem(null);
    setProblem(await activateEmergency(message.trim()));
  }

  // Sends nothing yet: it only brings up the second step, and the effect above then moves the
  // focus and starts the countdown.
  function arm() {
    hapticWarning();
    setArmed(true);
  }

  if (block) return <CallsignRefusal block={block} />;
  if (armed) {
    return (
      <View style={styles.steps}>
        <Touchable ref={cancel} role="button" onPress={() => setArmed(false)} style={[shared.wideButton, styles.step]}>
          <Text style={shared.wideButtonText}>{t('emergency.armed')}</Text>
        </Touchable>
        <Touchable
          role="button"
          onPress={() => detached('emergency.activate', start())}
          style={[shared.wideButton, styles.step, styles.start]}
        >
          <Text style={[shared.wideButtonText, styles.startText]}>{t('emergency.start')}</Text>
        </Touchable>
        <Text style={type.caption}>{t('emergency.start.help')}</Text>
      </View>
    );
  }
  return (
    <>
      {problem && (
        <View role="alert" style={shared.errorBlock}>
          <Text style={shared.errorText}>{problem}</Text>
        </View>
      )}
      <View style={styles.steps}>
        <HoldButton label={t('emergency.hold')} heldLabel={t('emergency.holding')} onHeld={arm} />
        <Text style={type.caption}>{t('emergency.hold.help')}</Text>
      </View>
    </>
  );
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  alarm: { color: stateColors.failed },
  steps: { marginHorizontal: 14, marginTop: 12, gap: 10 },
  step: { height: 52 },
  start: { backgroundColor: stateColors.failed, borderColor: stateColors.failed },
  startText: { color: colors.bg },
}));
