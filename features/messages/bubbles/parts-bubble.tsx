/*
 * Draws a message that was split into parts as one bubble with the joined text, and lets the parts
 * be looked at one by one. Received parts unfold into chips with their times, sent parts into
 * lines with their delivery. The sent side first reduces the states of its parts to one combined
 * state, which sets the stripe and the summary and forces the lines open when something failed.
 * The menu of the bubble acts on the parts together, while each chip or line has a held menu of
 * its own.
 */
import { memo, useState } from 'react';
import { Text, View } from 'react-native';
import { useEngine } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { stopLabel } from '../../../messaging/delivery-status';
import { combinedState, itemMessages, type PartsItem, type TextSegment } from '../../../messaging/part-joining';
import { deliverySentVia, type Message } from '../../../storage';
import {
  ActionSheet,
  IconChevron,
  IconDrawer,
  makeStyles,
  mouseFirst,
  radius,
  Touchable,
  useClock,
  useTheme,
} from '../../../ui';
import { DeliveryPips } from '../../delivery/delivery-pips';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { MissedNote } from '../../delivery/missed-note';
import { LinkedText } from '../../threads/linked-text';
import { Bubble } from './bubble';
import { DeliveryLine, FailureNotes, useDeliveryWord, useRetry, useStateColor } from './delivery-line';
import { type HeldMenu, useHeldMenu } from './held-menu';
import { canStopMessage } from './message-actions';
import { ArrivalNote, MenuOf, useStripe } from './message-bubble';
import { copyAction } from './message-menu';

interface PartsBubbleProps {
  readonly item: PartsItem;
  readonly sender?: string | null;
  readonly routeLabel?: string | null;
  readonly highlighted?: boolean;
  readonly onOpenDetail: (messageId: string) => void;
}

/** A long message that travelled as several. */
export const PartsBubble = memo(function PartsBubble(props: PartsBubbleProps) {
  // The first part speaks for the direction of the whole item.
  return props.item.first.direction === 'in' ? <ReceivedParts {...props} /> : <SentParts {...props} />;
});

function ReceivedParts({ item, sender, routeLabel, highlighted, onOpenDetail }: PartsBubbleProps) {
  const styles = useStyles();
  const { clock } = useClock();
  const menu = useHeldMenu();
  // Folded at first. Unfolding replaces the time of the first part with a chip for each part that
  // is there, each with its own time.
  const [open, setOpen] = useState(false);
  // `total` is how many parts the message should have and `parts` holds those that are there, so
  // the toggle may count 2 while the chips read 1/3 and 3/3.
  const { parts, total, first } = item;
  return (
    <Bubble side="in" sender={sender} routeLabel={routeLabel} highlighted={highlighted} scaleTo={1} {...menu.touch}>
      <JoinedText segments={item.segments} received menu={menu} />
      <ArrivalNote messages={itemMessages(item)} />
      <View style={styles.chips}>
        <PartsToggle count={parts.length} open={open} onPress={() => setOpen(!open)} />
        {open ? (
          parts.map(({ index, message }) => (
            <PartChip key={message.id} message={message} index={index} total={total} onOpenDetail={onOpenDetail} />
          ))
        ) : (
          <Text style={styles.time}>{clock(first.createdAt)}</Text>
        )}
      </View>
      {menu.wanted && <PartsMenu item={item} menu={menu} />}
    </Bubble>
  );
}

function SentParts({ item, routeLabel, highlighted, onOpenDetail }: PartsBubbleProps) {
  const styles = useStyles();
  const t = useT();
  const menu = useHeldMenu();
  // Kept apart from `hasProblem`: a problem shows the lines whatever this says and hides the
  // toggle. Once the problem is gone, the bubble returns to what the user had chosen.
  const [opened, setOpened] = useState(false);
  const messages = itemMessages(item);
  const state = combinedState(messages.map((message) => message.state));
  // What went wrong with a part has to be seen, and is mended part by part.
  const hasProblem = state === 'failed' || state === 'rejected';
  // The first part that names a device supplies the note. If parts went out through different
  // devices, only that first name is shown.
  const sentBy = messages.find((message) => message.sentBy)?.sentBy;
  return (
    <Bubble
      side="out"
      routeLabel={routeLabel}
      highlighted={highlighted}
      stripe={useStripe(state)}
      scaleTo={1}
      {...menu.touch}
    >
      <JoinedText segments={item.segments} received={false} menu={menu} />
      {!hasProblem && (
        <View style={styles.summary}>
          <PartsToggle count={item.parts.length} open={opened} onPress={() => setOpened(!opened)} />
          <PartsDelivery item={item} />
        </View>
      )}
      {(opened || hasProblem) &&
        item.parts.map(({ index, message }) => (
          <PartLine key={message.id} message={message} index={index} total={item.total} onOpenDetail={onOpenDetail} />
        ))}
      {!opened && !hasProblem && <MissedNote messages={messages} />}
      {sentBy && <Text style={styles.note}>{t('sendStatus.via', { device: sentBy })}</Text>}
      {messages.some(({ via }) => via === 'server') && <Text style={styles.note}>{t('thread.sentElsewhere')}</Text>}
      {menu.wanted && <PartsMenu item={item} menu={menu} />}
    </Bubble>
  );
}

/** How far all parts have come together. */
function PartsDelivery({ item }: { readonly item: PartsItem }) {
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  const messages = itemMessages(item);
  const state = combinedState(messages.map((message) => message.state));
  // The parts that hold the whole message at its combined state. A part without a state counts as
  // queued, so with a combined state of `queued` and parts at null and `acked`, the list holds
  // just the first of them.
  const behind = messages.filter((message) => (message.state ?? 'queued') === state);
  // One part has to stand for all in the pips, which need a route, a number and a message. If no
  // part matches the combined state, the first part of the item steps in.
  const furthestBehind = behind[0] ?? item.first;
  // What was stopped stays as far as it came, and waits for nothing.
  const stopped = behind.every(({ cancelledAt }) => cancelledAt !== null) ? stopLabel(furthestBehind) : null;
  // The label of a stop comes before that of the state, and it is used only when every part in
  // `behind` was cancelled. One that still waits keeps the wording of the state. Without either
  // label the text after the time stays empty.
  return (
    <View style={styles.delivery}>
      <Text numberOfLines={1} style={[styles.words, useStateColor(state)]}>
        {`${clock(item.first.createdAt)} · ${stopped ?? deliveryStateLabel(state, t) ?? ''}`}
      </Text>
      <DeliveryPips
        state={state}
        via={deliverySentVia(furthestBehind)}
        unnumbered={furthestBehind.wireId === null}
        message={furthestBehind}
      />
    </View>
  );
}

interface JoinedTextProps {
  readonly segments: readonly TextSegment[];
  /**
   * Decides how a gap reads: named by its part numbers in a received message, a bare ellipsis in
   * an own one.
   */
  readonly received: boolean;
  readonly menu: HeldMenu;
}

function JoinedText({ segments, received, menu }: JoinedTextProps) {
  const styles = useStyles();
  const t = useT();
  // Segments are drawn in the order given, with gaps standing between the texts they interrupt.
  // Text is keyed by place and a gap by its first missing part, so the two sorts of key can't
  // collide.
  return segments.map((segment, place) => {
    if (segment.kind === 'text') {
      return (
        <LinkedText
          // biome-ignore lint/suspicious/noArrayIndexKey: a segment is known by nothing but its place
          key={place}
          source="thread"
          text={segment.text}
          style={styles.text}
          selectable={mouseFirst()}
          onLongPress={menu.touch.onLongPress}
        />
      );
    }
    // Both ends belong to the gap. From 2 to 2 is worded as the single missing part 2, while from
    // 2 to 4 is worded as a range.
    const { from, to } = segment;
    const missing =
      from === to ? t('thread.parts.missing', { index: from }) : t('thread.parts.missingRange', { from, to });
    return (
      <Text key={`missing ${from}`} style={styles.missing}>
        {received ? missing : '…'}
      </Text>
    );
  });
}

interface PartsToggleProps {
  readonly count: number;
  readonly open: boolean;
  readonly onPress: () => void;
}

/**
 * Holds no state of its own: the caller keeps `open` and flips it in `onPress`. The spoken label
 * says what a press will do, while the visible one stays the plain count.
 */
export function PartsToggle({ count, open, onPress }: PartsToggleProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  return (
    <Touchable
      role="button"
      aria-expanded={open}
      aria-label={t(open ? 'thread.parts.hide' : 'thread.parts.show', { count })}
      hitSlop={6}
      onPress={onPress}
      style={styles.toggle}
    >
      <Text style={styles.toggleLabel}>{t('thread.parts.count', { count })}</Text>
      <IconDrawer size={11} color={colors.neutral700} open={!open} />
    </Touchable>
  );
}

interface PartProps {
  readonly message: Message;
  /**
   * Shown before the total, as in 2/3.
   */
  readonly index: number;
  readonly total: number;
  readonly onOpenDetail: (messageId: string) => void;
}

/** One part of an own message. */
export function PartLine({ message, index, total, onOpenDetail }: PartProps) {
  const styles = useStyles();
  const t = useT();
  // No relay is passed here, unlike in the bubble of a single message. The result reaches screen
  // readers through the held menu of this line.
  const retry = useRetry(message);
  const menu = useHeldMenu(retry);
  // Each part opens its own page, so there is no case without an opener here and `DeliveryLine` is
  // told so by `opens`.
  const openDetail = () => onOpenDetail(message.id);
  return (
    <View>
      <Touchable
        role="article"
        aria-label={`${t('thread.part', { index, total })}, ${useDeliveryWord(message)}`}
        scaleTo={1}
        wash
        onPress={openDetail}
        {...menu.touch}
        style={styles.part}
      >
        <Text style={styles.index}>
          {index}/{total}
        </Text>
        <View style={styles.partDelivery}>
          <DeliveryLine message={message} opens />
        </View>
      </Touchable>
      <FailureNotes message={message} />
      <MenuOf message={message} menu={menu} openDetail={openDetail} />
    </View>
  );
}

/** One part of a received message. */
export function PartChip({ message, index, total, onOpenDetail }: PartProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const { clock } = useClock();
  // Made without a retry, since a received part has nothing to send again; screen readers get just
  // the entry for more options.
  const menu = useHeldMenu();
  // Read once, because the same time is both shown on the chip and spoken in its label.
  const time = clock(message.createdAt);
  const openDetail = () => onOpenDetail(message.id);
  return (
    <>
      <Touchable
        role="button"
        aria-label={`${t('thread.part', { index, total })}, ${time}`}
        onPress={openDetail}
        {...menu.touch}
        style={styles.toggle}
      >
        <Text style={styles.index}>
          {index}/{total}
        </Text>
        <Text style={styles.time}>{time}</Text>
        <IconChevron size={9} color={colors.neutral600} />
      </Touchable>
      <MenuOf message={message} menu={menu} openDetail={openDetail} />
    </>
  );
}

/** What can be done with all parts at once; the rest stands in each part's own menu. */
function PartsMenu({ item, menu }: { readonly item: PartsItem; readonly menu: HeldMenu }) {
  // Mounted by the bubbles only once `wanted` is true, like the menu of a single message, so its
  // hooks and the tests on each part don't run for bubbles that were never held.
  const t = useT();
  const { stopSending, deleteMessage } = useEngine();
  const messages = itemMessages(item);
  // Parts that can no longer be stopped are left out, and the entry disappears when none remain.
  // Of three parts with one already past stopping, the press stops the other two.
  const stoppable = messages.filter(canStopMessage);
  // One stoppable part that has been transmitted is enough to change the wording for all. For an
  // empty list this is true, but the entry that would use it isn't offered then.
  const untouched = stoppable.every(({ transmittedAt }) => transmittedAt === null);
  const actions = [
    stoppable.length > 0 && {
      label: t('thread.menu.stop'),
      detail: t(untouched ? 'thread.menu.stop.untransmitted' : 'thread.menu.stop.transmitted'),
      destructive: true,
      // Works on the parts that were stoppable when the menu was last drawn. The whole run is one
      // promise, so `detached` gets a single task however many parts there are.
      onPress: () => detached('thread.stopSending', oneByOne(stoppable, stopSending)),
    },
    copyAction(item.text, t('thread.menu.copy'), t('thread.menu.copy.detail')),
    {
      label: t('thread.menu.delete'),
      detail: t('thread.menu.delete.detail'),
      destructive: true,
      // Takes every part, not just the stoppable ones, so the message leaves the conversation as a
      // whole.
      onPress: () => detached('thread.deleteMessage', oneByOne(messages, deleteMessage)),
    },
  ];
  return (
    <ActionSheet
      visible={menu.visible}
      title={t('thread.menu.title')}
      subtitle={item.text}
      actions={actions.filter((action) => action !== false && action !== null)}
      onClose={menu.close}
    />
  );
}

/**
 * Waits for each call before starting the next, so the parts are handled in the order of the list.
 * A rejection ends the loop: if the second of three fails, the first is done, the third isn't
 * tried, and the caller's promise rejects.
 */
async function oneByOne(messages: readonly Message[], act: (messageId: string) => Promise<unknown>): Promise<void> {
  for (const { id } of messages) await act(id);
}

const useStyles = makeStyles(({ colors, type }) => ({
  text: type.message,
  missing: type.secondary,
  chips: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  time: type.caption,
  summary: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 7 },
  delivery: { flexGrow: 1, flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 7 },
  words: { ...type.caption, flexShrink: 1 },
  note: type.caption,
  toggle: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingHorizontal: 8,
    paddingVertical: 3,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: colors.border,
  },
  toggleLabel: type.caption,
  part: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingVertical: 5, borderRadius: radius.chip },
  partDelivery: { flex: 1 },
  index: type.data,
}));
