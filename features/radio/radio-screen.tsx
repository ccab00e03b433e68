/*
 * Lists what puts the station on the air: beaconing, channels, servers and receivers, each row
 * leading to a page of its own. One list serves two layouts: as a whole screen it pushes pages,
 * and as a pane beside the open page it marks the row that the current path belongs to. The rows
 * read the engine's config directly, and what they change goes back through the engine, so the
 * list holds no copy of the channels. Adding a channel writes the config first and opens the new
 * channel's page afterwards.
 */
import { type Href, useGlobalSearchParams, usePathname } from 'expo-router';
import { useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { namedChannelIds } from '../../config/app-config';
import { useEngineValue, useLinkStatus } from '../../engine/use-engine';
import { isDesktop } from '../../foundation/desktop';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import type { MessageKey } from '../../i18n/catalog';
import { addChannel, type Channel, type ChannelType, channelProblem } from '../../links/channels/channel';
import {
  ActionSheet,
  ForumLink,
  IconPlus,
  NothingSelected,
  onComputer,
  pushRow,
  routeParam,
  SectionHeading,
  SettingsPage,
  Touchable,
  useRowOpener,
  useShared,
  useSplitLayout,
  useTheme,
} from '../../ui';
import { RemoteStationCard } from '../cloud/remote-station/remote-station-card';
import { KissServerRow } from '../kiss-server/kiss-server-row';
import { GpsReceiverRow } from '../location/gps/gps-receiver-row';
import { BackgroundRow } from './beacon/background-row';
import { BeaconDetail, IosAlwaysLocationNotice } from './beacon/beacon-detail';
import { BeaconNowButton } from './beacon/beacon-now';
import { BeaconRows, EmergencyRow } from './beacon/beacon-rows';
import { BeaconingRow } from './beacon/beaconing';
import { useChannelWriter } from './channel/channel-editor';
import { offeredChannelTypes } from './channel/channel-types';
import { toggleChannel } from './channel/toggle-channel';
import { ChannelRow, TransportRow } from './link-rows';
import { useLink } from './use-link';

/** Everything that puts the station on the air. */
export function RadioScreen() {
  // In a split layout the list already stands in the pane, so this side only says that nothing is
  // selected.
  return useSplitLayout() ? <NothingSelected section="radio" /> : <RadioList />;
}

/** The same beside the open channel. */
export function RadioListPane() {
  return <RadioList pane selected={useRadioSelection()} openRow={useRowOpener('radio')} />;
}

/** The row whose page stands beside the list, by the id of its channel or beacon, or by the address of the page. */
interface RadioSelection {
  /**
   * At most one of the three fields has a value, as each comes from another kind of path. With
   * none, no row is marked.
   */
  readonly channel?: string;
  readonly beacon?: string;
  readonly page?: (typeof PANE_PAGES)[number];
}

/**
 * Compared with the whole path, so a page below one of these would mark nothing. The constant type
 * also limits what the rows can be compared with.
 */
const PANE_PAGES = ['/radio/background', '/radio/gps', '/radio/kiss-server', '/emergency'] as const;

function useRadioSelection(): RadioSelection {
  const path = usePathname();
  // Taken from the global parameters because the pane stands beside the route that owns the id and
  // isn't part of it.
  const id = routeParam(useGlobalSearchParams().id);
  // The path has to end or go on with a slash after the name: "/radio/channel/hand" and
  // "/is-filter" match, "/radio/channels" doesn't. The filter page counts as a channel's page, so
  // the channel stays marked while its filter is open.
  if (/^\/(?:radio\/channel|is-filter)(?:\/|$)/.test(path)) return { channel: id };
  if (path.startsWith('/radio/beacon/')) return { beacon: id };
  // The path "/radio/gps" gives that page, while "/radio" finds nothing and leaves the field
  // undefined.
  return { page: PANE_PAGES.find((page) => page === path) };
}

type OpenRow = (href: Href) => void;

interface RadioListProps {
  readonly pane?: boolean;
  readonly selected?: RadioSelection;
  readonly openRow?: OpenRow;
}

/**
 * The defaults are those of the full screen: a back button, no marked row, and pages that are
 * pushed. The pane overrides all three.
 */
function RadioList({ pane = false, selected = {}, openRow = pushRow }: RadioListProps) {
  const shared = useShared();
  const t = useT();
  const channels = useEngineValue(({ config }) => config.channels);
  return (
    <SettingsPage title={t('radio.title')} back={!pane} right={<ReconnectAll />}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <BeaconingRow />
        <IosAlwaysLocationNotice />
        <BackgroundRow selected={selected.page === '/radio/background'} openRow={openRow} />
        <BeaconNowButton />
        <OtherLinks />
        <ConnectionProblem />
        <BeaconDetail />
        <SectionHeading label={t('radio.section.channels')} />
        <RemoteStationCard />
        {channels.map((channel) => (
          <ListedChannel
            key={channel.id}
            channel={channel}
            selected={channel.id === selected.channel}
            openRow={openRow}
          />
        ))}
        <AddChannel openRow={openRow} />
        <KissServerRow selected={selected.page === '/radio/kiss-server'} openRow={openRow} />
        <BeaconRows openBeacon={selected.beacon} openRow={openRow} />
        <GpsReceiverRow selected={selected.page === '/radio/gps'} openRow={openRow} />
        <EmergencyRow selected={selected.page === '/emergency'} onPress={() => openRow('/emergency')} />
        <ForumLink place="radio" />
      </ScrollView>
    </SettingsPage>
  );
}

function ReconnectAll() {
  const shared = useShared();
  const t = useT();
  const reconnect = useEngineValue((engine) => engine.reconnect);
  // The call is wrapped so that the press event doesn't reach reconnect as its argument, where a
  // channel's id may stand.
  return (
    <Touchable role="button" onPress={() => detached('radio.reconnect', reconnect())} style={shared.smallButton}>
      <Text style={shared.smallButtonText}>{t('radio.reconnectAll')}</Text>
    </Touchable>
  );
}

/** Links without a channel, such as a recording that is being played. */
function OtherLinks() {
  const { transports } = useLinkStatus();
  const channels = useEngineValue(({ config }) => config.channels);
  // Matched by id: with links "hand" and "replay" and only a channel "hand", a row is drawn for
  // "replay" alone. Channels have their own rows further down, so no link is listed twice.
  return transports
    .filter(({ id }) => !channels.some((channel) => channel.id === id))
    .map((link) => <TransportRow key={link.id} link={link} />);
}

function ConnectionProblem() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const error = useEngineValue((engine) => engine.error);
  // Tested against null, so any text that the engine reports is shown, even an empty one.
  if (error === null) return null;
  return (
    <View role="status" style={shared.errorBlock}>
      <Text style={type.bodyStrong}>{t('radio.connectionProblem')}</Text>
      <Text style={shared.errorText}>{error}</Text>
    </View>
  );
}

interface ListedChannelProps {
  readonly channel: Channel;
  readonly selected: boolean;
  readonly openRow: OpenRow;
}

function ListedChannel({ channel, selected, openRow }: ListedChannelProps) {
  const writer = useChannelWriter(channel.id);
  // Passed to the check beside the channel, because whether a channel has a problem can depend on
  // the station's callsign and not just on its own settings.
  const callsign = useEngineValue(({ config }) => config.callsign);
  return (
    <ChannelRow
      channel={channel}
      link={useLink(channel.id)}
      problem={channelProblem(channel, { callsign })}
      selected={selected}
      onToggle={(on) => detached('radio.channelEnabled', toggleChannel(writer, channel, on))}
      onPress={() => openRow(channelHref(channel.id))}
    />
  );
}

function AddChannel({ openRow }: { readonly openRow: OpenRow }) {
  const shared = useShared();
  const { type: texts, stateColors } = useTheme();
  const t = useT();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  // Who comes from the introduction with a radio is asked for it at once.
  const [choosing, setChoosing] = useState(useGlobalSearchParams().add === '1');

  async function add(type: ChannelType) {
    trackEvent('radio', 'channel_added', type);
    // Carries the new id out of the update function below, where the channel is made. An empty
    // string stands for a list that came back empty.
    let added = '';
    // Works on the config that the update hands in and not on the one last drawn, so that a change
    // made in between isn't overwritten. The new channel is expected at the end of the list, where
    // its id is read.
    await updateConfig((config) => {
      const extended = addChannel(config.channels, type, namedChannelIds(config));
      added = extended.at(-1)?.id ?? '';
      return { channels: extended };
    });
    // Its page finds the channel only now.
    openRow(channelHref(added));
  }

  return (
    <>
      <Touchable role="button" onPress={() => setChoosing(true)} style={shared.navRow}>
        <IconPlus size={18} color={stateColors.delivered} />
        <Text style={texts.bodyStrong}>{t('radio.addChannel')}</Text>
      </Touchable>
      <ActionSheet
        visible={choosing}
        title={t('radio.addChannel.title')}
        subtitle={t('radio.addChannel.subtitle')}
        actions={offeredChannelTypes().map((type) => ({
          label: t(`channel.type.${type}`),
          detail: t(typeDetail(type)),
          // Choosing a type starts a write that takes time; its promise goes to detached because
          // the sheet doesn't wait for it.
          onPress: () => detached('radio.addChannel', add(type)),
        }))}
        onClose={() => setChoosing(false)}
      />
    </>
  );
}

/**
 * Two types are described differently where the hardware differs: audio on the desktop and USB on
 * a computer. The rest, and these two elsewhere, use the common key, so USB on a phone gives
 * "channel.type.usb.detail".
 */
function typeDetail(type: ChannelType): MessageKey {
  if (type === 'audio' && isDesktop()) return 'channel.type.audio.detail.desktop';
  if (type === 'usb' && onComputer()) return 'channel.type.usb.detail.computer';
  return `channel.type.${type}.detail`;
}

/**
 * The id is given as a parameter and not pasted into the path, so the router fills it in. The
 * resulting path is one that useRadioSelection recognises, which marks the row of a channel that
 * has just been added.
 */
function channelHref(id: string): Href {
  return { pathname: '/radio/channel/[id]', params: { id } };
}
