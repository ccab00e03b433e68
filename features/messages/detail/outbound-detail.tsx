/*
 * Shows the road of a sent message and offers to stop it or send it again. Delivery detail, logged
 * copies, a watch and a relay are gathered by hooks and turned into rows by outboundTimeline. The
 * delivery detail has to be read first, since its attempt count and last sending time decide when
 * the copies are read again. The newest copy is handed to the children function, which draws the
 * raw packet between the timeline and the actions. The actions only call the engine; their result
 * comes back through the message prop and the hooks.
 */
import { type ReactNode, useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import type { DeliveryDetail } from '../../../engine/app-engine';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { canRetransmit, isResolved } from '../../../messaging/delivery-status';
import { ownCopies } from '../../../messaging/own-copies';
import { watchFor } from '../../../messaging/watches';
import { isRestoredUnsent, type Message, type StoredPacket } from '../../../storage';
import { makeStyles, Touchable, useClock, useNow, useShared, useTheme } from '../../../ui';
import { useRelay } from '../../cloud/remote-station/use-relay';
import { useDeliveryDetail } from '../../delivery/delivery-pips';
import { stopOutcomeText } from '../../delivery/delivery-texts';
import { canStopMessage, isUnnumbered } from '../bubbles/message-actions';
import { DeliveryProgress } from './delivery-progress';
import { attemptsOf, outboundTimeline } from './message-timeline';
import { Timeline } from './timeline';

interface OutboundDetailProps {
  readonly message: Message;
  /** Closes the page, whose message may be replaced by another one. */
  readonly onClose: () => void;
  /** Between the road of the message and what can be done about it; gets the packet that was sent last. */
  readonly children: (sent: StoredPacket | null) => ReactNode;
}

/**
 * One pace for both the delivery detail and the clock behind the countdowns.
 */
const TICK_MS = 1000;

/** How a message of ours travelled. */
export function OutboundDetail({ message, onClose, children }: OutboundDetailProps) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const { clockSeconds } = useClock();
  const delivery = useDeliveryDetail(message, TICK_MS);
  const copies = useCopies(message, delivery);
  const watch = useEngineValue(({ heardWatches }) => watchFor(heardWatches, message.id));
  const relay = useRelay(message);
  // The clock has to run only while a numbered message is open and not stopped, because only the
  // waiting text then counts down.
  const awaited = message.wireId !== null && !isResolved(message.state) && message.cancelledAt === null;
  const now = useNow(awaited, TICK_MS);
  const rows = outboundTimeline({ message, copies, delivery, watch, relay, now, clockSeconds }, t);
  // The copies are sorted oldest first, so the last one is the newest; it is null until the log
  // has been read or when it holds none. Stop and retransmit are decided separately, each by its
  // own check.
  return (
    <>
      <View style={[shared.block, styles.road]}>
        <View style={styles.progress}>
          <DeliveryProgress
            state={message.state ?? 'queued'}
            digipeated={message.digipeatedAt !== null}
            unnumbered={isUnnumbered(message)}
          />
        </View>
        <StopOutcome message={message} />
        <Timeline rows={rows} />
      </View>
      {children(copies.at(-1) ?? null)}
      {canStopMessage(message) && <StopBlock message={message} />}
      {canRetransmit(message) && <RetransmitBlock message={message} onClose={onClose} />}
    </>
  );
}

/**
 * How long to wait before the second and last look into the log.
 */
const LOGGED_AFTER_MS = 1500;

/** The copies of a message that the packet log holds, oldest first. */
function useCopies(message: Message, delivery: DeliveryDetail | null): readonly StoredPacket[] {
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const [copies, setCopies] = useState<readonly StoredPacket[]>([]);
  // The count says how many copies to expect. A change of either this or the last sending time
  // starts a new read, so a sending that moves only the time is noticed too.
  const attempts = attemptsOf({ message, delivery });
  const lastSentAt = delivery?.lastSentAt ?? message.transmittedAt;
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another try brings another copy
  useEffect(() => {
    let wanted = true;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const read = async (isLast: boolean) => {
      // Drops copies that weren't sent by us, and turns the list round so that the oldest comes
      // first. The numbering in the timeline and the pick of the newest copy both depend on this
      // order.
      const sent = (await ownCopies({ listPackets }, message)).filter(({ sentByUs }) => sentByUs).toReversed();
      // Must stand before the timer is set: a timer started after cleanup would be cleared by
      // nobody.
      if (!wanted) return;
      setCopies(sent);
      // The newest copy may not have been logged yet.
      if (sent.length < attempts && !isLast) timer = setTimeout(() => follow(true), LOGGED_AFTER_MS);
    };
    // With 2 attempts but only 1 copy logged, the first read sets the timer and the second runs
    // with isLast, so it ends there even if the copy is still absent. Copies that have left the
    // log for good therefore don't cause endless reading.
    const follow = (isLast: boolean) => detached('messageDetail.copies', read(isLast));
    follow(false);
    return () => {
      wanted = false;
      clearTimeout(timer);
    };
  }, [message.id, attempts, lastSentAt, listPackets]);
  return copies;
}

function StopOutcome({ message }: { readonly message: Message }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const outcome = stopOutcomeText(message, t);
  // Without an outcome to tell, there is no notice at all, not an empty box.
  if (outcome === null) return null;
  const title = message.transmittedAt === null ? 'messageDetail.stoppedInTime' : 'messageDetail.stoppedTooLate';
  return (
    <View style={styles.notice}>
      <Text style={type.bodyStrong}>{t(title)}</Text>
      <Text style={type.secondary}>{outcome}</Text>
    </View>
  );
}

function StopBlock({ message }: { readonly message: Message }) {
  const t = useT();
  const stopSending = useEngineValue((engine) => engine.stopSending);
  return (
    <ActionBlock
      label={t('messageDetail.stopSending')}
      hint={t(message.transmittedAt === null ? 'messageDetail.stopHint.notSent' : 'messageDetail.stopHint.sent')}
      onPress={() => detached('messageDetail.stopSending', stopSending(message.id))}
    />
  );
}

function RetransmitBlock({ message, onClose }: Omit<OutboundDetailProps, 'children'>) {
  const t = useT();
  const retry = useEngineValue((engine) => engine.retry);
  const [retrying, setRetrying] = useState(false);

  async function retransmit() {
    // Disables the button until the engine has answered, so that a second press doesn't send
    // another copy.
    setRetrying(true);
    try {
      await retry(message.id);
      // Reached only when the retry went through. If it fails, the page stays open, the button is
      // freed below, and the error goes on to the caller.
      if (message.origin === 'relay') onClose();
    } finally {
      setRetrying(false);
    }
  }

  return (
    <ActionBlock
      label={t(retrying ? 'messageDetail.transmitting' : 'messageDetail.retransmit')}
      hint={t(`messageDetail.retryHint.${retryHint(message)}`, { peer: message.peer, wireId: message.wireId ?? '—' })}
      disabled={retrying}
      onPress={() => detached('messageDetail.retry', retransmit())}
    />
  );
}

/**
 * The first match wins. A failed message without a number gets the "unnumbered" hint rather than
 * the "failed" one, and one without a state counts as queued.
 */
function retryHint(message: Message) {
  const { state } = message;
  if (state === 'acked' || state === 'rejected') return 'answered';
  if (isRestoredUnsent(message)) return 'restored';
  if (isUnnumbered(message)) return (state ?? 'queued') === 'queued' ? 'unnumberedQueued' : 'unnumbered';
  return state === 'failed' ? 'failed' : 'other';
}

interface ActionBlockProps {
  readonly label: string;
  readonly hint: string;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

function ActionBlock({ label, hint, disabled, onPress }: ActionBlockProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={styles.action}>
      <Touchable
        role="button"
        disabled={disabled}
        onPress={onPress}
        style={[shared.wideButton, disabled && styles.disabled]}
      >
        <Text style={shared.wideButtonText}>{label}</Text>
      </Touchable>
      <Text style={type.caption}>{hint}</Text>
    </View>
  );
}

/**
 * The zeros in "road" come after shared.block in the style list and replace its values for the
 * same keys; the progress bar and the notice bring their own spacing instead.
 */
const useStyles = makeStyles(({ colors }) => ({
  road: { padding: 0, gap: 0 },
  progress: { paddingHorizontal: 16, paddingTop: 16 },
  notice: {
    gap: 2,
    marginHorizontal: 16,
    marginTop: 14,
    padding: 12,
    borderRadius: 11,
    backgroundColor: colors.surface,
  },
  action: { gap: 6, marginHorizontal: 18, marginTop: 14 },
  disabled: { opacity: 0.5 },
}));
