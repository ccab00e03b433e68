import { useRouter } from 'expo-router';
import { useEffect, useReducer } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import { isResolved } from '../../messaging/delivery-status';
import { messageInThreadHref } from '../../messaging/thread-routes';
import { deliverySentVia, type Message } from '../../storage';
import { makeStyles, Touchable } from '../../ui';
import { useToneColor } from '../cloud/remote-station/holder-line';
import { useRelay } from '../cloud/remote-station/use-relay';
import { DeliveryPips } from './delivery-pips';
import { deliveryStateLabel } from './delivery-texts';
import { MissedNote } from './missed-note';
import { REPLY_GRACE_MS, replyWatch, resolvedTime } from './reply-watch';
import { RetryButton } from './retry-button';

const STATUS_KEEP_MS = 3_600_000;
const SUCCESS_KEEP_MS = 900_000;
const NAME_LENGTH = 24;
/** Timers may fire a little early. */
const REDRAW_DELAY_MS = 250;

export interface SendStatusProps {
  readonly message: Message | null;
  /** What the command is called, in place of its words. */
  readonly label?: string;
  /** How long the line stays, whatever has become of the message; `Infinity` for good. */
  readonly keepMs?: number;
  /** How long it stays once the message is delivered. */
  readonly successKeepMs?: number;
  /** The service's conversation: with it the line says when an answer stays away. */
  readonly thread?: readonly Message[];
  /** Shown while an answer stays away. */
  readonly silenceHint?: string;
  readonly note?: string;
  /** The service would take the message for something else now, so it can't be sent again. */
  readonly isClosed?: boolean;
}

/** What has become of a command sent to a service. The line goes by itself after a while. */
export function SendStatus(props: SendStatusProps) {
  const { message, thread = null, label, silenceHint, note, isClosed = false } = props;
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const retry = useEngineValue((engine) => engine.retry);
  const resendRelay = useEngineValue((engine) => engine.resendRelay);
  const toneColor = useToneColor();
  const relay = useRelay(message);
  const now = timeOfDay();
  const reply = replyWatch(message, thread, now);
  const unanswered = reply.kind === 'unanswered';
  const hideAt = message ? hideTime(message, unanswered, props) : 0;
  useRedrawAt(hideAt > now && Number.isFinite(hideAt) ? hideAt : null);
  useRedrawAt(message && reply.kind === 'waiting' ? resolvedTime(message) + REPLY_GRACE_MS : null);
  if (!message?.state || now >= hideAt) return null;

  const { state, text, sentBy, createdAt } = message;
  const name = label ?? (text.length > NAME_LENGTH ? `${text.slice(0, NAME_LENGTH)}…` : text);
  const missed = state === 'failed' || state === 'rejected';
  const again = relay?.expired ? resendRelay : missed ? retry : null;
  const relayColor = relay && relay.tone !== 'plain' && { color: toneColor(relay.tone) };
  const words = [
    name,
    relay?.label ?? (unanswered ? t('sendStatus.deliveredNoReply') : deliveryStateLabel(state, t)),
    sentBy && t('sendStatus.via', { device: sentBy }),
    note,
    relativeAgePhrase(createdAt, now),
  ];
  return (
    <View>
      <Touchable
        role="link"
        aria-label={t('sendStatus.openInThread', { name })}
        wash
        style={styles.row}
        onPress={() => router.push(messageInThreadHref(message))}
      >
        <DeliveryPips state={state} via={deliverySentVia(message)} message={message} />
        <Text numberOfLines={2} style={[styles.words, relayColor, missed && styles.missed]}>
          {words.filter(Boolean).join(' · ')}
        </Text>
        {again && !isClosed && <RetryButton onPress={() => detached('sendStatus.retry', again(message.id))} />}
      </Touchable>
      <MissedNote messages={[message]} />
      {relay?.line && <Text style={[styles.hint, relayColor]}>{relay.line}</Text>}
      {unanswered && silenceHint ? <Text style={styles.hint}>{silenceHint}</Text> : null}
    </View>
  );
}

function hideTime(message: Message, unanswered: boolean, { keepMs, successKeepMs }: SendStatusProps): number {
  if (!isResolved(message.state)) return message.createdAt + (keepMs ?? STATUS_KEEP_MS);
  const lasts = message.state !== 'acked' || unanswered;
  return resolvedTime(message) + (keepMs ?? (lasts ? STATUS_KEEP_MS : (successKeepMs ?? SUCCESS_KEEP_MS)));
}

/** Draws the component once more, a moment after that time. */
function useRedrawAt(at: number | null): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    if (at === null) return;
    const timer = setTimeout(redraw, at - timeOfDay() + REDRAW_DELAY_MS);
    return () => clearTimeout(timer);
  }, [at]);
}

const useStyles = makeStyles(({ stateColors, type }) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingVertical: 6 },
  words: { ...type.caption, flex: 1 },
  missed: { color: stateColors.failed },
  hint: { ...type.caption, paddingBottom: 6 },
}));
