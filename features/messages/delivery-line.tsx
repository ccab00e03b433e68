/*
 * Shows below an own message how its delivery stands: the time, a word for the state, the pips
 * and, where possible, a retry button. The word and the retry are hooks of their own, and
 * DeliveryLine combines them with the attempt count. FailureNotes stands apart and adds lines for
 * failed messages only. A message without a state is treated as queued.
 */
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { canRetransmit, stopLabel } from '../../messaging/delivery-status';
import { describeWatch, watchFor } from '../../messaging/watches';
import { type DeliveryState, deliverySentVia, isRestoredUnsent, type Message } from '../../storage';
import { IconChevron, makeStyles, useClock, useTheme } from '../../ui';
import { DeliveryPips, pipColor, useDeliveryDetail } from './delivery-pips';
import { deliveryStateLabel } from './delivery-texts';
import { isUnnumbered } from './message-actions';
import { USUAL_ATTEMPTS } from './message-timeline';
import { RetryButton } from './retry-button';

/** What has become of a message, in a word. */
export function useDeliveryWord(message: Message): string {
  const t = useT();
  const { state, failureReason } = message;
  const stopped = stopLabel(message);
  // A stop label goes before the state, whatever that state is.
  if (stopped) return stopped;
  // Has to come before the general label, which would otherwise describe this failure like the
  // rest.
  if (state === 'failed' && failureReason === 'elsewhere') return t('thread.noAckSeen');
  return deliveryStateLabel(state ?? 'queued', t) ?? '';
}

/** Sends a failed message again; null for one that can't be. */
export function useRetry(message: Message): (() => void) | null {
  const retry = useEngineValue((engine) => engine.retry);
  // Being failed isn't enough: canRetransmit has to agree, and callers hide the button on null.
  if (message.state !== 'failed' || !canRetransmit(message)) return null;
  return () => detached('thread.retry', retry(message.id));
}

/** Under the words of an own message: when it was written, how far it has come, and what can be done about it. */
export function DeliveryLine({ message, opens }: { readonly message: Message; readonly opens: boolean }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { clock } = useClock();
  const word = useDeliveryWord(message);
  const retry = useRetry(message);
  const state = message.state ?? 'queued';
  // The first transmission isn't a retry: with attempts at 1 this is false, from 2 on it is true
  // while the state is still transmitted.
  const retrying = state === 'transmitted' && message.attempts > 1;
  // A cancelled message keeps its retrying pips but loses the count. While the count is in the
  // words, the pips get null instead of the message.
  const countsAttempts = retrying && message.cancelledAt === null;
  return (
    <View style={styles.line}>
      <Text numberOfLines={1} style={[styles.words, useStateColor(state)]}>
        {clock(message.createdAt)} · {word}
        {countsAttempts && <AttemptWords message={message} />}
      </Text>
      <DeliveryPips
        state={state}
        retrying={retrying}
        via={deliverySentVia(message)}
        unnumbered={isUnnumbered(message)}
        message={countsAttempts ? null : message}
      />
      {retry && <RetryButton onPress={retry} />}
      {opens && <IconChevron size={11} color={colors.neutral600} />}
    </View>
  );
}

/**
 * A component of its own, so that the delivery detail is asked for here only while attempts are
 * counted.
 */
function AttemptWords({ message }: { readonly message: Message }) {
  const t = useT();
  // The usual number stands in until a detail is there. A second attempt with maxAttempts 4 gives
  // the text n = 2 and max = 4.
  const max = useDeliveryDetail(message)?.maxAttempts ?? USUAL_ATTEMPTS;
  return ` · ${t('thread.attempt', { n: message.attempts, max })}`;
}

/** States that say something new have their colour; waiting is grey. */
export function useStateColor(state: DeliveryState): { readonly color: string } | null {
  const { stateColors } = useTheme();
  // Null adds nothing to the style list, so the text keeps the neutral colour of `words`.
  return state === 'queued' || state === 'transmitted' ? null : { color: pipColor(state, stateColors) };
}

/** What else there is to know about a message that didn't arrive. */
export function FailureNotes({ message }: { readonly message: Message }) {
  const styles = useStyles();
  const t = useT();
  // Looked up before the early return, because hooks must run on each render. The tries left are
  // worked out from the time of rendering, so they are as fresh as the last render.
  const watch = useEngineValue(({ heardWatches }) => watchFor(heardWatches, message.id));
  if (message.state !== 'failed') return null;
  return (
    <>
      {watch && (
        <Text style={styles.note}>
          {t('thread.watch.line', { peer: watch.peer, count: describeWatch(watch, Date.now()).triesLeft })}
        </Text>
      )}
      {isRestoredUnsent(message) && <Text style={styles.note}>{t('thread.restored.line')}</Text>}
    </>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 7 },
  words: { ...type.caption, flexShrink: 1, color: colors.neutral700 },
  note: { ...type.caption, color: colors.neutral700 },
}));
