import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { canRetransmit, stopLabel } from '../../../messaging/delivery-status';
import { describeWatch, watchFor } from '../../../messaging/watches';
import { type DeliveryState, deliverySentVia, isRestoredUnsent, type Message } from '../../../storage';
import { IconChevron, makeStyles, useClock, useTheme } from '../../../ui';
import { useToneColor } from '../../cloud/remote-station/holder-line';
import type { Relay } from '../../cloud/remote-station/use-relay';
import { DeliveryPips, pipColor, useDeliveryDetail } from '../../delivery/delivery-pips';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { MissedNote } from '../../delivery/missed-note';
import { RetryButton } from '../../delivery/retry-button';
import { USUAL_ATTEMPTS } from '../detail/message-timeline';
import { isUnnumbered } from './message-actions';

/** What has become of a message, in a word. `relay` where another device sends it. */
export function useDeliveryWord(message: Message, relay: Relay | null = null): string {
  const t = useT();
  const { state, failureReason } = message;
  const stopped = stopLabel(message);
  if (stopped) return stopped;
  if (relay) return relay.label;
  if (state === 'failed' && failureReason === 'elsewhere') return t('thread.noAckSeen');
  return deliveryStateLabel(state ?? 'queued', t) ?? '';
}

/** Sends a message again that has failed, or that no other device has sent in time; null for one that can't be. */
export function useRetry(message: Message, relay: Relay | null = null): (() => void) | null {
  const retry = useEngineValue((engine) => engine.retry);
  const resendRelay = useEngineValue((engine) => engine.resendRelay);
  if (relay?.expired) return () => detached('thread.resendRelay', resendRelay(message.id));
  if (message.state !== 'failed' || !canRetransmit(message)) return null;
  return () => detached('thread.retry', retry(message.id));
}

interface DeliveryLineProps {
  readonly message: Message;
  readonly relay?: Relay | null;
  readonly opens: boolean;
}

/**
 * Under the words of an own message: when it was written, how far it has come, and what can be done about it.
 * Each text that changes is the only one in its element: where the browser translates the page, another would stay as it
 * was first translated, and a message "Sent" that has long been delivered.
 */
export function DeliveryLine({ message, relay = null, opens }: DeliveryLineProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { clock } = useClock();
  const toneColor = useToneColor();
  const word = useDeliveryWord(message, relay);
  const retry = useRetry(message, relay);
  const state = message.state ?? 'queued';
  const retrying = state === 'transmitted' && message.attempts > 1;
  const countsAttempts = retrying && message.cancelledAt === null;
  const stateColor = useStateColor(state);
  return (
    <View style={styles.line}>
      <Text numberOfLines={1} style={[styles.words, relay ? { color: toneColor(relay.tone) } : stateColor]}>
        <Text>{`${clock(message.createdAt)} · ${word}`}</Text>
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

function AttemptWords({ message }: { readonly message: Message }) {
  const t = useT();
  const max = useDeliveryDetail(message)?.maxAttempts ?? USUAL_ATTEMPTS;
  return <Text>{` · ${t('thread.attempt', { n: message.attempts, max })}`}</Text>;
}

/** States that say something new have their colour; waiting is grey. */
export function useStateColor(state: DeliveryState): { readonly color: string } | null {
  const { stateColors } = useTheme();
  return state === 'queued' || state === 'transmitted' ? null : { color: pipColor(state, stateColors) };
}

/** What else there is to know about a message that didn't arrive, or didn't go out everywhere. */
export function FailureNotes({ message }: { readonly message: Message }) {
  const styles = useStyles();
  const t = useT();
  const watch = useEngineValue(({ heardWatches }) => watchFor(heardWatches, message.id));
  const missed = <MissedNote messages={[message]} />;
  if (message.state !== 'failed') return missed;
  return (
    <>
      {missed}
      {watch && (
        <Text style={styles.note}>
          {t('thread.watch.line', { peer: watch.peer, count: describeWatch(watch, timeOfDay()).triesLeft })}
        </Text>
      )}
      {isRestoredUnsent(message) && <Text style={styles.note}>{t('thread.restored.line')}</Text>}
    </>
  );
}

const useStyles = makeStyles(({ type }) => ({
  line: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 7 },
  words: { ...type.caption, flexShrink: 1 },
  note: type.caption,
}));
