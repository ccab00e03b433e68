/*
 * Draws the progress of an outgoing message as a row of small pips, or as an icon once it has
 * failed or been rejected, with glyphs for the way it went and a count of attempts. The outer
 * component only decides whether a change fades in; the mark inside picks the look from state,
 * retry and numbering. The attempts are not part of the message: a hook asks the engine for them,
 * and other views can use it with an interval to stay current.
 */
import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import type { DeliveryDetail } from '../../engine/app-engine';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { keepUnchanged } from '../../foundation/state/keep-unchanged';
import { isResolved } from '../../messaging/delivery-status';
import { AppearingView } from '../../native/appearing-view';
import type { DeliveryState, DeliveryVia, Message } from '../../storage';
import { IconGlobe, IconRadioWaves, IconRejected, IconX, makeStyles, type Theme, useMotion, useTheme } from '../../ui';

type StateColors = Theme['stateColors'];

/**
 * Typed as a full Record, so a new delivery state doesn't compile until it has a colour role here.
 */
const COLOR_ROLES: Readonly<Record<DeliveryState, keyof StateColors>> = {
  queued: 'queued',
  transmitted: 'sent',
  digipeated: 'repeated',
  acked: 'delivered',
  rejected: 'rejected',
  failed: 'failed',
};

/** How many of a mark's steps a message has done. */
export const FILLED: Readonly<Record<DeliveryState, number>> = {
  queued: 0,
  transmitted: 1,
  digipeated: 2,
  acked: 4,
  rejected: 0,
  failed: 0,
};

/** Without a number nobody can acknowledge a message: it is sent and perhaps repeated. */
export function stepsOf(unnumbered: boolean): readonly number[] {
  // The numbers are compared with FILLED: a repeated message has 2, which fills both pips here but
  // only half of the four.
  return unnumbered ? [0, 1] : [0, 1, 2, 3];
}

export function pipColor(state: DeliveryState, stateColors: StateColors): string {
  return stateColors[COLOR_ROLES[state]];
}

interface DeliveryPipsProps {
  readonly state: DeliveryState;
  /** A further copy is on its way. */
  readonly retrying?: boolean;
  readonly via?: DeliveryVia | null;
  /**
   * Also hides the attempt count, even when a message is given.
   */
  readonly unnumbered?: boolean;
  /** With it the mark also counts the attempts. */
  readonly message?: Message | null;
}

const FADE_MS = 260;

/** How far an outgoing message has come. A new state fades in. */
export function DeliveryPips(props: DeliveryPipsProps) {
  const motion = useMotion();
  // Comparing with true makes a missing retrying and a false one the same key, so going from one
  // to the other doesn't fade.
  const key = `${props.state} ${props.retrying === true}`;
  // Holds the key of the first render for good, as the setter is not taken. A mark that has just
  // been mounted therefore appears without a fade, and so does one that returns to its first
  // state.
  const [first] = useState(key);
  // A changed key mounts the view anew, which starts the fade. The attempt count inside is mounted
  // anew as well and asks the engine again.
  return motion && key !== first ? (
    <AppearingView key={key} durationMs={FADE_MS}>
      <DeliveryMark {...props} />
    </AppearingView>
  ) : (
    <DeliveryMark {...props} />
  );
}

function DeliveryMark({ state, retrying = false, via = null, unnumbered = false, message = null }: DeliveryPipsProps) {
  const styles = useStyles();
  const { stateColors } = useTheme();
  const color = pipColor(state, stateColors);
  // A failed message shows neither pips nor the way it went; a rejected one keeps the way.
  if (state === 'failed') return <IconX size={12} color={color} />;
  if (state === 'rejected') {
    return (
      <View style={styles.mark}>
        <IconRejected size={13} color={color} />
        <ViaGlyphs via={via} />
      </View>
    );
  }
  return (
    <View style={styles.mark}>
      <View style={styles.pips} aria-hidden>
        {stepsOf(unnumbered).map((step) => (
          <View key={step} style={[styles.pip, pipLook(step, state, retrying, color)]} />
        ))}
      </View>
      <ViaGlyphs via={via} />
      {message && !unnumbered && <AttemptCount message={message} />}
    </View>
  );
}

function pipLook(step: number, state: DeliveryState, retrying: boolean, color: string) {
  // Nothing is filled yet: all pips are outlines, the first one a little stronger. This has to
  // come before the retry case, where step 0 would equal the filled count of 0.
  if (state === 'queued') return { borderColor: color, opacity: step === 0 ? 0.6 : 0.35 };
  const filled = FILLED[state];
  if (step < filled) return { borderColor: color, backgroundColor: color };
  // The pip after the last filled one is half lit while another copy is on its way. With
  // digipeated, steps 0 and 1 are full and step 2 gets 0.45. Other pips get false, which React
  // Native ignores in a style list.
  return retrying && step === filled && { borderColor: color, backgroundColor: color, opacity: 0.45 };
}

function ViaGlyphs({ via }: { readonly via: DeliveryVia | null }) {
  const styles = useStyles();
  const t = useT();
  if (!via) return null;
  // Each glyph is left out only for the opposite way, so a value that is neither "is" nor "rf"
  // shows both.
  return (
    <View style={styles.via} role="img" aria-label={t(`messageDetail.sent.${via}`)}>
      {via !== 'is' && <IconRadioWaves size={11} />}
      {via !== 'rf' && <IconGlobe size={11} />}
    </View>
  );
}

function AttemptCount({ message }: { readonly message: Message }) {
  const styles = useStyles();
  const t = useT();
  const detail = useDeliveryDetail(message);
  // Nothing is drawn until the engine has answered, nor before the first attempt.
  if (!detail || detail.attempts < 1) return null;
  const { attempts, maxAttempts } = detail;
  return (
    <Text style={styles.attempts} aria-label={t('messageDetail.waiting.attempt', { n: attempts, max: maxAttempts })}>
      {`${attempts}/${maxAttempts}`}
    </Text>
  );
}

/**
 * What the station knows of a message that still waits for its answer; null for any other. A copy that is sent by hand
 * changes the next attempts and not the message, so whoever shows their times asks again and again.
 */
export function useDeliveryDetail(message: Message, askedEveryMs: number | null = null): DeliveryDetail | null {
  const deliveryDetail = useEngineValue((engine) => engine.deliveryDetail);
  // Without a wire id, or once the state is resolved, the engine isn't asked at all.
  const awaited = message.wireId !== null && !isResolved(message.state);
  const [detail, setDetail] = useState<DeliveryDetail | null>(null);
  useEffect(() => {
    if (!awaited) return;
    // An answer can arrive after the message has changed or the view is gone; the cleanup clears
    // this flag so that it is dropped.
    let wanted = true;
    const ask = async () => {
      const answer = await deliveryDetail(message.id);
      if (wanted) setDetail((before) => keepUnchanged(before, answer));
    };
    const follow = () => detached('message.deliveryDetail', ask());
    follow();
    // Without an interval the question is asked once for each message object, and clearInterval
    // accepts the undefined timer.
    const timer = askedEveryMs === null ? undefined : setInterval(follow, askedEveryMs);
    return () => {
      wanted = false;
      clearInterval(timer);
    };
  }, [awaited, message, deliveryDetail, askedEveryMs]);
  // The state still holds the last answer after the message is resolved, so it is masked here.
  return awaited ? detail : null;
}

const useStyles = makeStyles(({ colors, type }) => ({
  mark: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  pips: { flexDirection: 'row', gap: 2 },
  pip: { width: 8, height: 4, borderRadius: 1, borderWidth: 1, borderColor: colors.neutral400 },
  via: { flexDirection: 'row', alignItems: 'center', gap: 3 },
  attempts: { ...type.data, fontSize: 10 },
}));
