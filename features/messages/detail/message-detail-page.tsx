/*
 * Loads one message by its id together with its logged packet, and draws the page from that pair.
 * While the page can be seen, a hook asks the engine for both, asks again when the threads change,
 * and also by interval as long as a sent message isn't acknowledged. The page then splits by
 * direction, and the inbound or outbound detail decides where the raw packet stands. The inbound
 * side gets that block ready made, while the outbound side gets a function, because the copy that
 * was sent last is found there. The same page serves as a screen of its own and as a pane beside
 * the conversation, told apart by whether onClose is given.
 */
import { type Href, useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { APP_TOCALL } from '../../../config/app-tocall';
import { decodeWireText } from '../../../core';
import { useEngineValue, useThreadsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { keepUnchanged } from '../../../foundation/state/keep-unchanged';
import { timeOfDay } from '../../../foundation/time/timing';
import { channelNameFor } from '../../../links/channels/channel-path';
import { ownCopies, ownCopiesMarker } from '../../../messaging/own-copies';
import { deliverySentVia, type Message, type StoredPacket } from '../../../storage';
import {
  ActionIcon,
  BackButton,
  CloseButton,
  CopyButton,
  goBack,
  IconPackets,
  makeStyles,
  routeParam,
  SectionHeading,
  useClock,
  useScreenFocused,
  useShared,
  useTheme,
  useTitleRoom,
} from '../../../ui';
import { stationPath } from '../../beacon/beacon-profile';
import { DeliveryPips, pipColor } from '../../delivery/delivery-pips';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { MissedNote } from '../../delivery/missed-note';
import { sentLines } from '../../packets/packet-copies';
import { LinkedText } from '../../threads/linked-text';
import { isUnnumbered } from '../bubbles/message-actions';
import { relayedByQrx } from '../bubbles/qrx';
import { InboundDetail } from './inbound-detail';
import { messageRawLine } from './message-raw-line';
import { OutboundDetail } from './outbound-detail';

/** One message in full, as a screen of its own. */
export function MessageDetailScreen() {
  const id = routeParam(useLocalSearchParams().id);
  // The key makes React build a new page for another id, so that the message held in state for the
  // old one isn't shown under the new one.
  return <MessageDetailPage key={id} id={id} />;
}

interface MessageDetailPageProps {
  readonly id: string;
  /** Given where the page stands beside the conversation. */
  readonly onClose?: () => void;
}

/** One message in full: what it says, how it travelled, and what can still be done about it. */
export function MessageDetailPage({ id, onClose }: MessageDetailPageProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const insets = useSafeAreaInsets();
  // A given onClose also tells the hook that the page stands beside the conversation, where it has
  // to be kept up to date without having the focus itself.
  const stored = useStoredMessage(id, onClose !== undefined);
  const message = stored?.message;
  // Below the header there are three cases: nothing while no answer has come, the message once it
  // is there, and the "not found" text only when the engine has answered without one. Going by the
  // message alone would flash "not found" on every opening. The outbound part needs a way to close
  // in both places, so goBack stands in for a missing onClose.
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <View style={shared.paneHeader}>
        {onClose ? <CloseButton onPress={onClose} /> : <BackButton onPress={goBack} />}
        <Text role="heading" aria-level={1} style={[type.navTitle, styles.title, useTitleRoom()]}>
          {t('messageDetail.title')}
        </Text>
        {message && <ShowInLog message={message} />}
      </View>
      {stored === null ? null : message ? (
        <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
          <Words message={message} />
          {message.direction === 'in' ? (
            <InboundDetail message={message} packet={stored.packet}>
              <RawPacket message={message} packet={stored.packet} />
            </InboundDetail>
          ) : (
            <OutboundDetail message={message} onClose={onClose ?? goBack}>
              {(sent) => <RawPacket message={message} packet={sent} />}
            </OutboundDetail>
          )}
        </ScrollView>
      ) : (
        <Text style={styles.missing}>{t('messageDetail.notFound')}</Text>
      )}
    </View>
  );
}

/**
 * Message and packet are set together, so a render doesn't pair a new message with an old packet.
 * A null message here means that the engine has answered and has none, unlike a null Stored, which
 * means no answer yet.
 */
interface Stored {
  readonly message: Message | null;
  readonly packet: StoredPacket | null;
}

const ASKED_EVERY_MS = 1000;

/** Follows a message while its page is in front; null until the station has answered once. */
function useStoredMessage(id: string, beside: boolean): Stored | null {
  const messageById = useEngineValue((engine) => engine.messageById);
  const packetFor = useEngineValue((engine) => engine.packetFor);
  const view = useThreadsValue((threads) => threads);
  const focused = useScreenFocused();
  const shown = focused || beside;
  const [stored, setStored] = useState<Stored | null>(null);
  // Polling goes on for each sent message that isn't acked, so also for one that is failed or
  // rejected. Once the state turns to acked, this becomes false, the effect runs again, and the
  // interval is gone after one last question.
  const expectsMore = stored?.message?.direction === 'out' && stored.message.state !== 'acked';

  // biome-ignore lint/correctness/useExhaustiveDependencies: asked again whenever the conversations have changed
  useEffect(() => {
    // A hidden page neither asks nor polls, but keeps what it last had. When it is shown again the
    // effect runs anew and asks at once.
    if (!shown) return;
    // Belongs to this run of the effect. Cleanup sets it to false, so a slow answer about an
    // earlier id can't overwrite the state of the current one.
    let wanted = true;
    const ask = async () => {
      const message = await messageById(id);
      // The packet can only be asked for after the message, which carries its id. The loose
      // comparison covers both a missing message and a message without a packet.
      const packet = message?.packetId == null ? null : await packetFor(message.packetId);
      if (wanted) setStored((before) => keepUnchanged<Stored | null>(before, { message, packet }));
    };
    const follow = () => detached('messageDetail.message', ask());
    // The first question goes out right away; otherwise the page would stay empty for a whole
    // interval.
    follow();
    // An answer to an older message changes nothing in the list of conversations.
    const timer = expectsMore ? setInterval(follow, ASKED_EVERY_MS) : undefined;
    return () => {
      wanted = false;
      // The timer is undefined when nothing was polled, which clearInterval ignores.
      clearInterval(timer);
    };
  }, [id, shown, view, expectsMore, messageById, packetFor]);
  return stored;
}

/** Opens the packet log where this message stands in it. */
function ShowInLog({ message }: { readonly message: Message }) {
  const t = useT();
  const router = useRouter();
  const listPackets = useEngineValue((engine) => engine.listPackets);

  async function show() {
    // A received message names its packet itself. For a sent one the packet is looked up among its
    // copies in the log.
    const found = message.direction === 'in' ? message.packetId : await sentPacketId();
    // With a packet found, the log is opened with that entry to highlight, and the time of the
    // press goes along. Without one, it is opened with a search text instead: the peer for a
    // received message, the marker of our own copies for a sent one.
    const params =
      found === null
        ? { q: message.direction === 'in' ? message.peer : ownCopiesMarker(message) }
        : { highlight: String(found), highlightAt: String(timeOfDay()) };
    // The cast switches off the check of typed routes, so a misspelt path or parameter name here
    // isn't caught when compiling.
    router.push({ pathname: '/packet-log', params } as unknown as Href);
  }

  // Takes the first copy that we sent ourselves, or else the first copy of any kind, or null when
  // there is none. With a heard copy 12 followed by our own 11 and 9, the answer is 11.
  async function sentPacketId(): Promise<number | null> {
    const copies = await ownCopies({ listPackets }, message);
    return (copies.find(({ sentByUs }) => sentByUs) ?? copies[0])?.id ?? null;
  }

  return (
    <ActionIcon label={t('messageDetail.showInLog')} onPress={() => detached('messageDetail.showInLog', show())}>
      <IconPackets />
    </ActionIcon>
  );
}

/** The message as it stands in its conversation. */
function Words({ message }: { readonly message: Message }) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const { dateTime } = useClock();
  return (
    <View style={[shared.block, styles.words]}>
      <LinkedText text={message.text} source="message" style={styles.text} selectable />
      <Text style={type.caption}>{dateTime(message.createdAt)}</Text>
      {message.direction === 'in' ? <Sender message={message} /> : <Delivery message={message} />}
    </View>
  );
}

function Sender({ message }: { readonly message: Message }) {
  const { type } = useTheme();
  const t = useT();
  const { peer, via } = message;
  // The check for the QRX relay comes first and wins over the server wording when both would fit.
  const key = relayedByQrx(message)
    ? 'messageDetail.fromPeerViaQrx'
    : via === 'server'
      ? 'messageDetail.fromPeerViaServer'
      : 'messageDetail.fromPeer';
  return <Text style={type.caption}>{t(key, { peer })}</Text>;
}

function Delivery({ message }: { readonly message: Message }) {
  const styles = useStyles();
  const { stateColors, type } = useTheme();
  const t = useT();
  // A message without a state counts as queued, for the colour and the label as well as for the
  // pips.
  const state = message.state ?? 'queued';
  return (
    <>
      <View style={styles.delivery}>
        <Text style={[type.caption, { color: pipColor(state, stateColors) }]}>{deliveryStateLabel(state, t)}</Text>
        <DeliveryPips state={state} via={deliverySentVia(message)} unnumbered={isUnnumbered(message)} />
      </View>
      <MissedNote messages={[message]} />
    </>
  );
}

function RawPacket({ message, packet }: { readonly message: Message; readonly packet: StoredPacket | null }) {
  const t = useT();
  const path = useEngineValue(({ config }) => stationPath(config));
  const channels = useEngineValue(({ config }) => config.channels);
  // Null only for a received message whose packet isn't there; then the heading is left out too. A
  // sent message gets a line in any case, if need be one built from the path that is configured
  // now.
  const line = messageRawLine(message, packet, { tocall: APP_TOCALL, path });
  if (line === null) return null;
  const links = (ids: readonly string[]) => ids.map((id) => channelNameFor(channels, id)).join(' · ');
  // A packet with other paths gets one line for each entry of sentLines, labelled with the names
  // of its channels. The joined link ids are the React key, so two entries must not share the same
  // ids.
  return (
    <>
      <SectionHeading label={t('messageDetail.rawPacket')} />
      {packet?.otherPaths ? (
        sentLines(packet).map((sent) => (
          <RawLine key={sent.links.join()} label={links(sent.links)} line={decodeWireText(sent.line)} />
        ))
      ) : (
        <RawLine line={line} />
      )}
    </>
  );
}

/**
 * The button copies the same text that is shown, without the label.
 */
function RawLine({ label, line }: { readonly label?: string; readonly line: string }) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={[shared.block, styles.raw]}>
      <View style={styles.sent}>
        {label !== undefined && <Text style={type.dataStrong}>{label}</Text>}
        <Text selectable style={type.packet}>
          {line}
        </Text>
      </View>
      <CopyButton text={line} />
    </View>
  );
}

/**
 * The zero minimum width of "sent" lets a long packet line shrink and wrap beside the copy button
 * instead of pushing it out of the row.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  title: { flex: 1 },
  missing: { ...type.body, color: colors.neutral700, padding: 24 },
  words: { gap: 4 },
  text: { ...type.message, fontSize: 16, lineHeight: 23, marginBottom: 4 },
  delivery: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  raw: { flexDirection: 'row', alignItems: 'flex-start' },
  sent: { flex: 1, minWidth: 0 },
}));
