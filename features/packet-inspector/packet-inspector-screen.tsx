/*
 * Shows one packet in full: its line, decoded fields, parse errors, the ways it travelled and its
 * bytes. The route decides the source: a logged packet is loaded by its id, while one known only
 * to the back-end is rebuilt from the line in the address. Both end in the same building blocks
 * for fields, errors, route cards and bytes; the logged one adds actions, steps to neighbouring
 * packets and later copies. Hooks gather the facts, packetFields turns them into rows, and the
 * components below only lay them out.
 */
import { type Href, useLocalSearchParams, useRouter } from 'expo-router';
import { Fragment, type ReactNode, useMemo } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { decodeWireText, type Packet, parseLine } from '../../core';
import { useEngineValue } from '../../engine/use-engine';
import { isSameLocalDay } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../foundation/time/timing';
import { type Channel, channelById } from '../../links/channels/channel';
import type { PacketCopy, StoredPacket } from '../../storage';
import {
  ActionIcon,
  ActionIconRow,
  BackButton,
  Callsign,
  CopyButton,
  goBack,
  IconChevron,
  IconComposer,
  IconHeard,
  IconMap,
  IconMessages,
  makeStyles,
  PanelDivider,
  radius,
  routeParam,
  SectionHeading,
  Touchable,
  useClock,
  useFactRoom,
  useShared,
  useShowOnMap,
  useTheme,
  useTitleRoom,
  useUnits,
} from '../../ui';
import { ambiguityCentre } from '../beacon/ambiguity';
import { isOwnPacketSource } from '../composer/compose-packet';
import { NEW_PACKET, packetHref } from '../composer/pages';
import { copyLine, copyOffsetLabel, sentLines } from '../packets/packet-copies';
import { type ChainLink, PathChain, type PathChainProps } from '../packets/path-chain';
import {
  type Neighbours,
  useCopies,
  useDecoded,
  useDefinitions,
  useLoggedPacket,
  useNeighbours,
  useOwnStation,
  usePacketThread,
} from '../packets/use-packet-facts';
import { worldPacket } from '../world/world-lines';
import { hexDump } from './hex-dump';
import { type PacketField, packetFields } from './packet-fields';

/** One packet, field by field. */
export function PacketInspectorScreen() {
  const params = useLocalSearchParams();
  // Route parameters may be absent or repeated, so each goes through routeParam before use.
  const [id, line, at] = [routeParam(params.id), routeParam(params.line), routeParam(params.at)];
  // What only the back-end heard is in no log: its line stands in the address.
  if (id === 'world') return <WorldPacket line={line} receivedAt={Number(at)} />;
  // Stepping to a neighbour changes the id on the same screen. The key makes React mount a fresh
  // inspector then, so no state of the previous packet carries over.
  return <PacketInspector key={id} id={id} />;
}

function PacketInspector({ id }: { readonly id: string }) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const insets = useSafeAreaInsets();
  // Null means that the log has no such packet, undefined that it is still loading; the text below
  // tells these two apart. In both cases a bare header keeps the way back available.
  const packet = useLoggedPacket(id);
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      {packet ? (
        <LoggedPacket packet={packet} />
      ) : (
        <>
          <Header />
          <Text style={styles.absent}>{t(packet === null ? 'packetDetail.missing' : 'common.loading')}</Text>
        </>
      )}
    </View>
  );
}

function WorldPacket({ line, receivedAt }: { readonly line: string; readonly receivedAt: number }) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  const insets = useSafeAreaInsets();
  const { clockSeconds } = useClock();
  const heardAt = useHeardAt();
  // Parsed again only when the line or its time changes, not on each render. A line that can't be
  // read gives no packet, and the screen then says that it is missing.
  const packet = useMemo(() => worldPacket(line, receivedAt), [line, receivedAt]);
  const byServer = t('stations.world.detail');
  // There are no stored copies to list here, so the route is a single card whose one link is
  // always the internet, worded as heard by the server.
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <Header subtitle={packet ? `${heardAt(receivedAt)} · ${byServer}` : undefined} />
      {packet ? (
        <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
          <Line text={decodeWireText(packet.raw)} />
          <Fields packet={packet} decoded={parseLine(packet.raw, receivedAt)} />
          <Errors errors={packet.errors} />
          <SectionHeading label={t('packetDetail.pathTaken')} />
          <RouteCard
            label={`${clockSeconds(receivedAt)} · ${t('packetDetail.route.first')}`}
            line={decodeWireText(packet.raw)}
            source={packet.source}
            path={packet.path}
            igate={packet.igate}
            links={[{ id: 'world', label: '', internet: true, text: byServer }]}
          />
          <Bytes raw={packet.raw} />
        </ScrollView>
      ) : (
        <Text style={styles.absent}>{t('packetDetail.missing')}</Text>
      )}
    </View>
  );
}

/** The time alone for what came today. */
function useHeardAt(): (time: number) => string {
  // Returns a formatter instead of a text, so one hook call serves any number of times. Today is
  // determined when the formatter is called, so a render after midnight adds the date to
  // yesterday's packets.
  const { clockSeconds, dateTime } = useClock();
  return (time) => (isSameLocalDay(time, timeOfDay()) ? clockSeconds(time) : dateTime(time));
}

function Header({ subtitle, children }: { readonly subtitle?: string; readonly children?: ReactNode }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The room for the title comes from a hook called inside the markup. That element must stay
  // unconditional, or the order of hooks would change between renders.
  return (
    <View style={shared.paneHeader}>
      <BackButton onPress={goBack} />
      <View style={[styles.titles, useTitleRoom()]}>
        <Text role="heading" aria-level={1} style={type.navTitle}>
          {t('packetDetail.title')}
        </Text>
        {subtitle && <Text style={type.caption}>{subtitle}</Text>}
      </View>
      <ActionIconRow>{children}</ActionIconRow>
    </View>
  );
}

/**
 * Split from the loading state so that the hooks here can count on a packet. Decoding happens once
 * and is shared by header and fields. The header and the step row stand outside the scroll view
 * and stay in place while the rest scrolls.
 */
function LoggedPacket({ packet }: { readonly packet: StoredPacket }) {
  const shared = useShared();
  const decoded = useDecoded(packet);
  const neighbours = useNeighbours(packet);
  return (
    <>
      <PacketHeader packet={packet} decoded={decoded} />
      {neighbours && <StepRow source={packet.source} neighbours={neighbours} />}
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Line text={decodeWireText(packet.raw)} />
        <Fields packet={packet} decoded={decoded} />
        <Errors errors={packet.errors} />
        <Routes packet={packet} />
        <Bytes raw={packet.raw} />
      </ScrollView>
    </>
  );
}

/**
 * The stored packet is always there; its decoded form may be null, and whatever depends on it is
 * then left out.
 */
interface PacketProps {
  readonly packet: StoredPacket;
  readonly decoded: Packet | null;
}

function PacketHeader({ packet, decoded }: PacketProps) {
  const t = useT();
  const router = useRouter();
  const heardAt = useHeardAt();
  const callsign = useEngineValue(({ config }) => config.callsign);
  const thread = usePacketThread(packet, decoded);
  const { id, source, receivedAt, isLocalRF, onInternet, sentByUs } = packet;
  // Heard by radio and on the internet gives "both", by radio alone "rf"; without radio it is
  // "internet", whatever the other flag says.
  const way = isLocalRF ? (onInternet ? 'both' : 'rf') : 'internet';
  const subtitle = t(sentByUs ? 'packetDetail.sentAt' : 'packetDetail.heardAt', {
    at: heardAt(receivedAt),
    path: t(`packetDetail.path.${way}`),
  });
  // Actions appear only where they lead somewhere: the thread when the packet belongs to one, the
  // map when it has a position, editing when the source is our own. Callsigns are encoded for the
  // route because they may hold a slash: "N0/CALL" has to become "N0%2FCALL" to remain one
  // segment.
  return (
    <Header subtitle={subtitle}>
      <ActionIcon
        label={t('callsign.openStationA11y', { callsign: source })}
        onPress={() => router.push(`/station/${encodeURIComponent(source)}` as Href)}
      >
        <IconHeard />
      </ActionIcon>
      {thread !== null && (
        <ActionIcon
          label={t('packetDetail.openThread')}
          onPress={() => router.push(`/thread/${encodeURIComponent(thread)}` as Href)}
        >
          <IconMessages />
        </ActionIcon>
      )}
      {decoded?.position && <MapAction packet={packet} decoded={decoded} />}
      {isOwnPacketSource(source, callsign) && (
        <ActionIcon
          label={t('composer.editAndSend')}
          onPress={() => router.push(packetHref(NEW_PACKET, { packet: String(id) }))}
        >
          <IconComposer />
        </ActionIcon>
      )}
    </Header>
  );
}

function MapAction({ packet: { id, source }, decoded }: { readonly packet: StoredPacket; readonly decoded: Packet }) {
  const t = useT();
  const showOnMap = useShowOnMap();
  const { position, type, name = '' } = decoded;

  function show() {
    // The caller shows this action only for a packet with a position, but the type doesn't tell
    // that, so it is checked again.
    if (!position) return;
    // Uses the same centre as the distance note, so map and text agree on where an imprecise
    // position lies.
    const { latitude, longitude } = ambiguityCentre(position);
    // An object or item is reported by a station but stands elsewhere. The map therefore gets its
    // name, and the station's callsign only for other packets.
    const isThing = type === 'object' || type === 'item';
    const at = String(timeOfDay());
    // Route parameters are strings, hence the conversions. The time of the press is added to the
    // packet id, as in "42@" and the time, so that showing the same packet again later yields a
    // different value.
    const place = { lat: String(latitude), lon: String(longitude), at, packet: `${id}@${at}` };
    showOnMap({ focus: isThing ? '' : source, object: isThing ? name : '', ...place }, `/packet/${id}`);
  }

  return (
    <ActionIcon label={t('packetDetail.showOnMap')} onPress={show}>
      <IconMap />
    </ActionIcon>
  );
}

/** Leads from one packet of a station to the next, in place of this one. */
function StepRow({ source, neighbours }: { readonly source: string; readonly neighbours: Neighbours }) {
  const styles = useStyles();
  const { type } = useTheme();
  const { older, newer } = neighbours;
  // Comes after the hooks, which must run on every render. With one neighbour the row stays and
  // the other button is disabled.
  if (older === null && newer === null) return null;
  return (
    <View style={styles.steps}>
      <StepButton direction="older" source={source} target={older} />
      <Text numberOfLines={1} style={[type.callsign, styles.stepSource]}>
        {source}
      </Text>
      <StepButton direction="newer" source={source} target={newer} />
    </View>
  );
}

/**
 * The target is the id of the neighbouring packet, or null where the station has none in that
 * direction.
 */
interface StepButtonProps {
  readonly direction: 'older' | 'newer';
  readonly source: string;
  readonly target: number | null;
}

function StepButton({ direction, source, target }: StepButtonProps) {
  const styles = useStyles();
  const shared = useShared();
  const { colors } = useTheme();
  const t = useT();
  const router = useRouter();
  // One icon serves both directions: the older button turns it by 180 degrees and puts it before
  // the text, the newer one leaves it as it is and puts it after.
  const arrow = <IconChevron size={11} color={colors.brand700} strokeWidth={2.8} />;
  // Replaces the route instead of pushing, so that going back after ten steps leaves the inspector
  // at once rather than walking through ten packets. Being disabled without a target keeps a press
  // from opening "/packet/null".
  return (
    <Touchable
      role="button"
      aria-label={`${t(`packetDetail.${direction}`)}. ${t(`packetDetail.${direction}A11y`, { callsign: source })}`}
      disabled={target === null}
      onPress={() => router.replace(`/packet/${target}` as Href)}
      style={[shared.smallButton, styles.step, target === null && styles.stepOff]}
    >
      {direction === 'older' && <View style={styles.turned}>{arrow}</View>}
      <Text style={shared.smallButtonText}>{t(`packetDetail.${direction}`)}</Text>
      {direction === 'newer' && arrow}
    </Touchable>
  );
}

/** The packet as it came. */
function Line({ text }: { readonly text: string }) {
  const styles = useStyles();
  const shared = useShared();
  // The copy button gets the very text on display, which the caller has already decoded from the
  // wire form.
  return (
    <View style={[shared.block, styles.copied]}>
      <Text selectable style={styles.line}>
        {text}
      </Text>
      <CopyButton text={text} />
    </View>
  );
}

function Fields({ packet, decoded }: PacketProps) {
  const styles = useStyles();
  const shared = useShared();
  const units = useUnits();
  const { dateTime } = useClock();
  const own = useOwnStation();
  const device = useDevice(packet, decoded);
  // Looked up by the sender, since a station defines the meaning of its own telemetry.
  const definitions = useDefinitions(packet.source, decoded);
  // Distance and bearing make sense only towards someone else. The place is withheld for packets
  // we sent and also for those under our callsign that came from another device.
  const from = own && !packet.sentByUs && own.callsign !== packet.source ? own : null;
  // Times in the fields use the full date and time, unlike the header, which shortens those of
  // today.
  const fields = packetFields(packet, decoded, { units, formatTime: dateTime, device, definitions, from });
  return (
    <View style={[shared.block, styles.fields]}>
      {fields.map((field, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two channels of a station may have the same name
        <Fragment key={index}>
          {index > 0 && <PanelDivider />}
          <Field {...field} />
        </Fragment>
      ))}
    </View>
  );
}

/** Mic-E packets have a part of their position where others name what sent them. */
function useDevice({ destination }: StoredPacket, decoded: Packet | null) {
  // Both lookups are fetched on every render, whichever is used, because hooks may not depend on
  // the kind of packet.
  const lookupDevice = useEngineValue((engine) => engine.lookupDevice);
  const lookupMicEDevice = useEngineValue((engine) => engine.lookupMicEDevice);
  const fromComment = decoded?.micEStatus !== undefined;
  // A Mic-E packet is identified by its comment, all others by their destination. When the lookup
  // finds nothing the result is null, and the TOCALL field falls back to its general explanation.
  const info = fromComment ? lookupMicEDevice(decoded.comment ?? null)?.info : lookupDevice(destination);
  return info ? { info, fromComment } : null;
}

function Field({ label, value, note, swatch, link, alert = false }: PacketField) {
  const styles = useStyles();
  const { colors, type } = useTheme();
  const room = useFactRoom(78);
  // The value is drawn by what it links to: a station as a callsign with its own link, an object
  // as a link to its page, the rest as selectable text. The note is tested with a conditional that
  // ends in null because it can be an empty string, and React Native doesn't accept a bare string
  // inside a view.
  return (
    <View style={styles.field}>
      <View style={[styles.swatch, { backgroundColor: colors[swatch] }]} />
      <Text style={[type.caption, room.label]}>{label}</Text>
      <View style={[styles.value, room.value]}>
        {link === 'station' ? (
          <Callsign value={value} size={13} link copyable />
        ) : link === 'object' ? (
          <ObjectLink name={value} />
        ) : (
          <Text selectable style={[styles.valueText, alert && styles.alert]}>
            {value}
          </Text>
        )}
        {note ? <Text style={type.caption}>{note}</Text> : null}
      </View>
    </View>
  );
}

function ObjectLink({ name }: { readonly name: string }) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  // Object names are free text and may hold spaces or slashes, so the name is encoded before it
  // goes into the route.
  return (
    <Touchable
      role="link"
      aria-label={t('packetDetail.openObjectA11y', { name })}
      onPress={() => router.push(`/object/${encodeURIComponent(name)}` as Href)}
      style={styles.object}
    >
      <Text style={styles.valueText}>{name}</Text>
      <IconChevron size={10} />
    </Touchable>
  );
}

function Errors({ errors }: { readonly errors: readonly string[] }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Most of the time there is nothing to report, and then the whole block with its heading
  // disappears.
  if (errors.length === 0) return null;
  return (
    <View style={shared.errorBlock}>
      <Text style={type.bodyStrong}>{t('packetDetail.errors')}</Text>
      <Text style={shared.errorText}>{errors.map((error) => `· ${error}`).join('\n')}</Text>
      <Text style={type.caption}>{t('packetDetail.errors.note')}</Text>
    </View>
  );
}

/** The way that the packet took, and those of its later copies. */
function Routes({ packet }: { readonly packet: StoredPacket }) {
  const t = useT();
  const { clockSeconds } = useClock();
  const channels = useEngineValue(({ config }) => config.channels);
  // Later hearings of the same packet, each with its own path, gate and channel.
  const copies = useCopies(packet);
  const { source, igate, receivedAt, isLocalRF, sentByUs } = packet;
  const label = t(sentByUs ? 'packetDetail.route.sent' : 'packetDetail.route.first');
  // The delay counts from the first hearing, or from the sending for our own packet. A copy that
  // came 9.9 seconds later starts with "+9.9s", followed by its clock time.
  const laterLabel = ({ receivedAt: at }: PacketCopy) => `${copyOffsetLabel(at - receivedAt)} · ${clockSeconds(at)}`;
  // First come the cards for the packet itself, one for each line that sentLines tells apart, with
  // every channel that shares the line. The copies follow under a heading with their count, which
  // is worded as heard back when we were the sender. For a copy the line is put together from the
  // packet and the copy's own path.
  return (
    <>
      <SectionHeading label={t('packetDetail.pathTaken')} />
      {sentLines(packet).map(({ line, path, links }) => (
        <RouteCard
          key={links.join()}
          label={`${clockSeconds(receivedAt)} · ${label}`}
          line={decodeWireText(line)}
          source={source}
          path={path}
          igate={igate}
          links={links.map((id) => chainLink(channels, id, isLocalRF))}
          sent={sentByUs}
        />
      ))}
      {copies.length > 0 && (
        <SectionHeading
          label={t(sentByUs ? 'packetDetail.copies.heardBack' : 'packetDetail.copies.alsoHeard', {
            count: copies.length,
          })}
        />
      )}
      {copies.map((copy) => (
        <RouteCard
          key={copy.id}
          label={laterLabel(copy)}
          line={decodeWireText(copyLine(packet, copy))}
          source={source}
          path={copy.path}
          igate={copy.igate}
          links={[chainLink(channels, copy.transportId, copy.isLocalRF)]}
        />
      ))}
    </>
  );
}

function chainLink(channels: readonly Channel[], id: string, isLocalRF: boolean): ChainLink {
  // The channel may have been removed from the settings since the packet was logged. Then its id
  // serves as the label, and whether it was the internet is inferred from the packet not having
  // come by radio.
  const channel = channelById(channels, id);
  return { id, label: channel?.name ?? id, internet: channel ? channel.type === 'aprs-is' : !isLocalRF };
}

/**
 * Takes out the label and the line and hands everything else to the chain unchanged, so a new
 * property of the chain needs no change here.
 */
function RouteCard({ label, line, ...chain }: PathChainProps & { readonly label: string; readonly line: string }) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={shared.block}>
      <Text style={type.dataStrong}>{label}</Text>
      <PathChain {...chain} />
      <Text selectable style={[styles.line, styles.boxed]}>
        {line}
      </Text>
    </View>
  );
}

function Bytes({ raw }: { readonly raw: string }) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  // Works on the raw line, not the decoded text, because the dump takes one character for one
  // byte. For the same reason the length of the raw line is the number of bytes in the heading.
  const dump = hexDump(raw);
  // The dump scrolls sideways instead of relying on wrapped lines, which would break the alignment
  // of its columns.
  return (
    <>
      <SectionHeading label={t('packetDetail.hexBytes', { count: raw.length })} />
      <View style={[shared.block, styles.copied]}>
        <ScrollView horizontal style={styles.dump}>
          <Text selectable style={styles.line}>
            {dump}
          </Text>
        </ScrollView>
        <CopyButton text={dump} />
      </View>
    </>
  );
}

/**
 * Styles are built from the theme, so colours and type follow it. The casts to object let through
 * overflowWrap, a web property that React Native's style types don't know; it breaks long packet
 * lines that have no spaces. A minWidth of 0 lets a flexible column shrink below the width of its
 * content, which that wrapping needs.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  titles: { flex: 1, minWidth: 0 },
  absent: { ...type.caption, padding: 24 },
  steps: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 10,
    paddingHorizontal: 14,
    paddingBottom: 10,
  },
  stepSource: { flexGrow: 1, textAlign: 'center' },
  step: { flexDirection: 'row', gap: 6 },
  stepOff: { opacity: 0.4 },
  turned: { transform: [{ rotate: '180deg' }] },
  copied: { flexDirection: 'row', alignItems: 'flex-start' },
  line: { ...type.packet, flex: 1, minWidth: 0, overflowWrap: 'anywhere' } as object,
  boxed: { padding: 9, borderRadius: radius.control, backgroundColor: colors.surface },
  fields: { paddingVertical: 4, gap: 0 },
  field: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: 9, paddingVertical: 8 },
  swatch: { width: 10, height: 10, borderRadius: 3, borderWidth: 1, borderColor: colors.border },
  value: { flex: 1, minWidth: 0, gap: 2 },
  valueText: { ...type.packet, fontSize: 12.5, overflowWrap: 'anywhere' } as object,
  alert: { ...type.bodyStrong, color: stateColors.failed },
  object: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  dump: { flex: 1 },
}));
