/*
 * Draws one message of a conversation as a bubble, after choosing between received, relayed and
 * sent by direction and origin. Both bubble bodies follow one pattern: they make a held menu,
 * spread its touch handlers on the bubble, hand it to the text, and end with `MenuOf`, which
 * mounts the menu once it has been asked for. Whether a message has a detail page is settled once
 * per bubble and then reaches both the press and the menu. The stripe, the menu mount and the
 * arrival note are exported, because a message joined from parts needs them too.
 */
import { useRouter } from 'expo-router';
import { memo, type ReactNode } from 'react';
import { Text } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { isPictureBlob } from '../../../messaging/app-mail';
import { isDeveloperMail } from '../../../messaging/thread-routes';
import { type Message, type MessageAttachment, netThreadGroup } from '../../../storage';
import { fonts, IconFile, makeStyles, mouseFirst, radius, Touchable, useClock, useTheme } from '../../../ui';
import { ToneText, useToneColor } from '../../cloud/remote-station/holder-line';
import { type Relay, useRelay } from '../../cloud/remote-station/use-relay';
import { pipColor } from '../../delivery/delivery-pips';
import { splitEmailText } from '../../threads/email-text';
import { LinkedText } from '../../threads/linked-text';
import { Bubble } from './bubble';
import { DeliveryLine, FailureNotes, useRetry } from './delivery-line';
import { type HeldMenu, useHeldMenu } from './held-menu';
import { MailPicture } from './mail-picture';
import { MessageMenu } from './message-menu';
import { relayedByQrx } from './qrx';

interface MessageBubbleProps {
  readonly message: Message;
  readonly sender?: string | null;
  readonly routeLabel?: string | null;
  readonly highlighted?: boolean;
  readonly onOpenDetail: (messageId: string) => void;
}

/** One message of a conversation. */
export const MessageBubble = memo(function MessageBubble(props: MessageBubbleProps) {
  // Direction is looked at first, so `origin` matters only for outgoing messages. The choice falls
  // between components rather than inside one, because each calls its own set of hooks.
  const { direction, origin } = props.message;
  if (direction === 'in') return <ReceivedBubble {...props} />;
  return origin === 'relay' ? <RelayedBubble {...props} /> : <SentBubble {...props} relay={null} />;
});

/** A message that another of the user's devices is to send. */
function RelayedBubble(props: MessageBubbleProps) {
  // `useRelay` sits in a component of its own, so messages without a relay skip it while the hook
  // still runs on every render here. The result may carry a line and a tone, which `SentBubble`
  // shows.
  return <SentBubble {...props} relay={useRelay(props.message)} />;
}

function ReceivedBubble({ message, sender, routeLabel, highlighted, onOpenDetail }: MessageBubbleProps) {
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  const menu = useHeldMenu();
  // Undefined for messages without a page. The same value goes to the bubble's press and to the
  // menu, so the two can't disagree.
  const openDetail = detailOpener(message, onOpenDetail);
  const { attachment, editedAt, createdAt } = message;
  // An unedited message yields `false` for the first entry, which the filter drops, leaving the
  // bare time. With an edit the mark comes first and two spaces separate it from the time.
  const end = [editedAt !== null && t('thread.mark.edited'), clock(createdAt)].filter(Boolean).join('  ');
  return (
    <Bubble
      side="in"
      sender={sender}
      routeLabel={routeLabel}
      highlighted={highlighted}
      onPress={openDetail}
      {...menu.touch}
    >
      {attachment && attachment.text === null && isPictureBlob(attachment.blob) && (
        <MailPicture messageId={message.id} blob={attachment.blob} />
      )}
      <MessageText message={message} menu={menu} trailing={<Text style={styles.time}>{`  ${end}`}</Text>} />
      <ArrivalNote messages={[message]} />
      <MenuOf message={message} menu={menu} openDetail={openDetail} />
    </Bubble>
  );
}

/**
 * `relay` is null for a message this device sends itself; then the stripe follows the message
 * state alone and no relay line is shown.
 */
interface SentBubbleProps extends MessageBubbleProps {
  readonly relay: Relay | null;
}

function SentBubble({ message, relay, routeLabel, highlighted, onOpenDetail }: SentBubbleProps) {
  const styles = useStyles();
  const t = useT();
  // Passed on to the held menu, which adds a retry action for screen readers when this isn't null.
  const retry = useRetry(message, relay);
  const toneColor = useToneColor();
  // Read before the relay's tone is considered, because `useStripe` calls a hook and must run on
  // every render. A bad tone from the relay then wins over this colour.
  const stateStripe = useStripe(message.state);
  const menu = useHeldMenu(retry);
  const openDetail = detailOpener(message, onOpenDetail);
  // The part note appears only from two parts up: a total of 1 or null shows nothing. A part whose
  // index is null shows as "?" beside its total.
  const { partIndex, partTotal, attachment, sentBy, via } = message;
  return (
    <Bubble
      side="out"
      routeLabel={routeLabel}
      highlighted={highlighted}
      stripe={relay?.tone === 'bad' ? toneColor('bad') : stateStripe}
      onPress={openDetail}
      {...menu.touch}
    >
      <MessageText message={message} menu={menu} />
      {partTotal !== null && partTotal > 1 && (
        <Text style={styles.note}>{t('thread.part', { index: partIndex ?? '?', total: partTotal })}</Text>
      )}
      {attachment && <AttachmentLine messageId={message.id} attachment={attachment} />}
      <DeliveryLine message={message} relay={relay} opens={openDetail !== undefined} />
      {sentBy && <Text style={styles.note}>{t('sendStatus.via', { device: sentBy })}</Text>}
      {relay?.line && <ToneText said={{ text: relay.line, tone: relay.tone }} style={styles.note} />}
      <FailureNotes message={message} />
      {via === 'server' && <Text style={styles.note}>{t('thread.sentElsewhere')}</Text>}
      <MenuOf message={message} menu={menu} openDetail={openDetail} />
    </Bubble>
  );
}

/** The page of a message tells how its packet went over the air. Mail and the lines of a packet chat have none. */
function detailOpener(message: Message, open: (messageId: string) => void): (() => void) | undefined {
  // The result is undefined rather than an empty function, because callers read its absence: the
  // menu leaves out its detail entry, and `DeliveryLine` is told that nothing opens.
  const { id, kind } = message;
  return kind === 'email' || kind === 'packet' || isDeveloperMail(message) ? undefined : () => open(id);
}

/**
 * Only these three states colour the edge of a bubble. For others, such as `queued` or null, the
 * result is null and the bubble gets no stripe colour.
 */
export function useStripe(state: Message['state']): string | null {
  const { stateColors } = useTheme();
  return state === 'failed' || state === 'digipeated' || state === 'acked' ? pipColor(state, stateColors) : null;
}

interface MenuOfProps {
  readonly message: Message;
  readonly menu: HeldMenu;
  readonly openDetail?: () => void;
}

/**
 * `wanted` stays true after closing, since the held menu goes from open to closed and not back to
 * unasked. The sheet therefore stays mounted with `visible` false, while a message whose menu was
 * never opened costs no `MessageMenu` and none of its hooks.
 */
export function MenuOf({ message, menu, openDetail }: MenuOfProps) {
  if (!menu.wanted) return null;
  return <MessageMenu message={message} visible={menu.visible} onClose={menu.close} openDetail={openDetail} />;
}

interface MessageTextProps {
  readonly message: Message;
  readonly menu: HeldMenu;
  /**
   * Set at the very end of the text, as the received bubble does with its time.
   */
  readonly trailing?: ReactNode;
}

/**
 * The text gets the long press of the bubble as well, so holding the words opens the same menu as
 * holding the space around them.
 */
function MessageText({ message, menu, trailing }: MessageTextProps) {
  const styles = useStyles();
  const t = useT();
  const { kind, direction, text } = message;
  // Only mail is split into subject and body. Other kinds get an empty subject, which the check
  // below leaves out, and their text stays whole.
  const { subject, body } = kind === 'email' ? splitEmailText(text) : { subject: '', body: text };
  // False for outgoing messages and undefined for kinds without an entry in `MARKS`; React draws
  // nothing for either.
  const mark = direction === 'in' && MARKS.get(kind);
  return (
    <LinkedText
      source={netThreadGroup(message.threadId) ? 'net' : 'thread'}
      text={body}
      style={styles.text}
      selectable={mouseFirst()}
      onLongPress={menu.touch.onLongPress}
      leading={
        <>
          {subject !== '' && <Text style={styles.subject}>{`${subject}\n`}</Text>}
          {mark && <Text style={styles.mark}>{`${t(mark)}  `}</Text>}
        </>
      }
      trailing={trailing}
    />
  );
}

/** Mail that no person wrote. */
const MARKS = new Map([
  ['auto', 'thread.mark.automated'],
  ['broadcast', 'thread.mark.announcement'],
] as const) as ReadonlyMap<string, 'thread.mark.automated' | 'thread.mark.announcement'>;

/** Says when messages didn't come straight from their sender. */
export function ArrivalNote({ messages }: { readonly messages: readonly Message[] }) {
  // One matching message is enough, so a joined message gets a single note for all its parts. QRX
  // is tested first: if one part came through it and another through the server, the note names
  // QRX.
  const styles = useStyles();
  const t = useT();
  if (messages.some(relayedByQrx)) return <Text style={styles.note}>{t('thread.viaQrx')}</Text>;
  if (messages.some(({ via }) => via === 'server')) return <Text style={styles.note}>{t('thread.viaServer')}</Text>;
  return null;
}

function AttachmentLine({
  messageId,
  attachment,
}: {
  readonly messageId: string;
  readonly attachment: MessageAttachment;
}) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  // Rounded, but at least 1, so a small file doesn't read as 0 KB: 300 bytes round to 0 and show
  // as 1, while 2600 bytes are about 2.5 and show as 3.
  const kilobytes = Math.max(1, Math.round(attachment.bytes / 1024));
  return (
    <Touchable
      role="link"
      aria-label={t('attachment.open')}
      wash
      style={styles.attachment}
      onPress={() => router.push({ pathname: '/attachment/[id]', params: { id: messageId } })}
    >
      <IconFile size={14} />
      <Text numberOfLines={1} style={styles.attachmentName}>
        {attachment.name} · {kilobytes} KB
      </Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  text: type.message,
  subject: { fontFamily: fonts.bodySemi },
  mark: type.caption,
  time: type.caption,
  note: type.caption,
  attachment: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 8,
    paddingVertical: 6,
    borderRadius: radius.chip,
    backgroundColor: colors.brand100,
  },
  attachmentName: { ...type.secondary, flexShrink: 1 },
}));
