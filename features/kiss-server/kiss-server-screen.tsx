/*
 * Builds the settings page of the server from sections that pass nothing to each other. Each reads
 * its own part of the engine: `config.kissServer` holds what the operator wants, and the engine's
 * `kissServer` what really happens, so the two can differ while the server starts or fails.
 * Changes go through `useSaveGateway`, and the sections see them when the engine's values change.
 * Sections without anything to tell, such as the counters before a start, leave themselves out.
 */
import { useEffect, useState } from 'react';
import { ScrollView, Text, TextInput, View } from 'react-native';
import {
  asKissServerPort,
  KISS_SERVER_BLOCKER_LABEL,
  KISS_SERVER_PORT_MAX,
  KISS_SERVER_PORT_MIN,
  kissServerBlocker,
} from '../../config/kiss-server-settings';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { typedDigits } from '../../foundation/in-ascii';
import { useT } from '../../foundation/locale/i18n-provider';
import { localAddresses } from '../../links/streams/tcp-server';
import {
  ChipChoice,
  endEditing,
  GroupBody,
  makeStyles,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  useClock,
  useDraft,
  usePendingEdit,
  useShared,
  useTextScale,
  useTheme,
} from '../../ui';
import { ActivityList } from '../igate/activity-list';
import { CounterTiles } from '../igate/counter-tiles';
import { useSaveGateway } from '../igate/save-gateway';
import { ChannelChips, type ChannelsChange } from '../messages/settings/channel-chips';
import { onOrOff } from '../settings/save-setting';
import { KISS_SERVER_REFUSAL_LABEL, kissServerAddresses, kissServerStatusMessage } from './kiss-server-state';
import type { KissServerLink } from './program-links';

/** Lends the station to other programs, and shows who uses it. */
export function KissServerScreen() {
  const shared = useShared();
  const t = useT();
  return (
    <SettingsPage title={t('kissServer.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Server />
        <Port />
        <Reach />
        <Channels />
        <Counters />
        <Programs />
        <Sessions />
        <Activity />
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * The switch shows the wish, not the outcome: it stays on while the port is taken or the server
 * failed, and the line under it turns into a warning.
 */
function Server() {
  const styles = useStyles();
  const t = useT();
  const settings = useEngineValue(({ config }) => config.kissServer);
  const channels = useEngineValue(({ config }) => config.channels);
  const state = useEngineValue(({ kissServer }) => kissServer);
  const save = useSaveGateway('kissServer');
  const { key, params } = kissServerStatusMessage(state, settings);
  const isStuck = state.status === 'port-in-use' || state.status === 'failed';
  // Asked just while the server is switched on, so that one that is off doesn't complain about
  // settings that do no harm yet.
  const blocker = settings.enabled ? kissServerBlocker(settings, channels) : null;
  return (
    <SettingsGroup
      title={t('kissServer.title')}
      info={{ placement: 'kiss-server', docs: 'kiss-server', text: t('kissServer.info') }}
    >
      <ToggleRow
        title={t('kissServer.switch')}
        detail={t(key, params)}
        tone={isStuck ? 'warning' : 'normal'}
        value={settings.enabled}
        onChange={(on) => save('kiss_server', onOrOff(on), { enabled: on })}
      />
      {state.status === 'listening' && <Addresses />}
      {blocker !== null && (
        <GroupBody>
          <Text style={styles.warning}>{t(KISS_SERVER_BLOCKER_LABEL[blocker])}</Text>
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

/** Where programs find the server that listens. */
function Addresses() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const reach = useEngineValue(({ config }) => config.kissServer.reach);
  // The port of the running server, not the one in the settings, because programs have to connect
  // to the one that is really open.
  const port = useEngineValue(({ kissServer }) => kissServer.port);
  // Not emptied when the reach goes back to the device: `kissServerAddresses` leaves these out
  // then.
  const [ofNetwork, setOfNetwork] = useState<readonly string[]>([]);
  // Looks the addresses up when the section appears and when the reach changes. The section is
  // there just while the server listens, so a new start brings a new lookup. Until the answer
  // comes, the device's own address is shown alone.
  useEffect(() => {
    if (reach !== 'network') return;
    let isWanted = true;
    async function ask() {
      const found = await localAddresses();
      // An answer that comes after the reach changed or the section went away is dropped.
      if (isWanted) setOfNetwork(found);
    }
    detached('kissServer.addresses', ask());
    return () => {
      isWanted = false;
    };
  }, [reach]);
  return (
    <GroupBody>
      <Text style={type.sectionLabel}>{t('kissServer.connectTo')}</Text>
      {kissServerAddresses(reach, port, ofNetwork).map((address) => (
        <Text key={address} selectable style={styles.address}>
          {address}
        </Text>
      ))}
      <Text style={type.caption}>{t('kissServer.connectTo.detail')}</Text>
    </GroupBody>
  );
}

/**
 * What is typed lives in a draft, apart from the stored port, so that half a number is never put
 * in force. The warning follows the draft with every key.
 */
function Port() {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const stored = useEngineValue(({ config }) => config.kissServer.port);
  const save = useSaveGateway('kissServer');
  const [text, type] = useDraft(String(stored));
  const port = asKissServerPort(text);
  // Runs when the edit is committed. A draft that is no valid port falls back to the stored one:
  // with 8001 stored, an emptied field shows 8001 again and nothing is saved. An unchanged port
  // isn't saved either, which also keeps it out of the usage events.
  const edit = usePendingEdit(() => {
    type(String(port ?? stored));
    if (port !== null && port !== stored) save('kiss_server_port', 'set', { port });
  });
  return (
    <SettingsGroup title={t('kissServer.port')} detail={t('kissServer.port.detail')}>
      <GroupBody>
        <TextInput
          aria-label={t('kissServer.port')}
          aria-invalid={port === null}
          value={text}
          inputMode="numeric"
          style={[shared.input, { width: 96 * useTextScale() }]}
          onChangeText={(typed) => {
            // Five digits are enough for the highest TCP port, 65535. The draft is changed first,
            // then the edit is marked as pending, to be settled by `commit`.
            type(typedDigits(typed, 5));
            edit.edited();
          }}
          {...endEditing(edit.commit)}
        />
        {port === null && (
          <Text role="alert" style={styles.warning}>
            {t('kissServer.port.invalid', { min: KISS_SERVER_PORT_MIN, max: KISS_SERVER_PORT_MAX })}
          </Text>
        )}
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * Chooses between programs on this device and those of the whole network. Another choice makes the
 * server listen anew, which hangs up on the programs that are connected.
 */
function Reach() {
  const t = useT();
  const reach = useEngineValue(({ config }) => config.kissServer.reach);
  const save = useSaveGateway('kissServer');
  const title = t('kissServer.reach');
  return (
    <SettingsGroup
      title={title}
      detail={t('kissServer.reach.detail')}
      info={{ placement: 'kiss-server-reach', docs: 'kiss-server#who-can-connect', text: t('kissServer.reach.info') }}
    >
      <GroupBody>
        <ChipChoice
          label={title}
          value={reach}
          options={(['device', 'network'] as const).map((value) => ({ value, label: t(`kissServer.reach.${value}`) }))}
          onChange={(chosen) => save('kiss_server_reach', chosen, { reach: chosen })}
        />
      </GroupBody>
    </SettingsGroup>
  );
}

function Channels() {
  const t = useT();
  const { channels, transmit } = useEngineValue(({ config }) => config.kissServer);
  const save = useSaveGateway('kissServer');
  const title = t('kissServer.channels');

  // Hands over a function instead of a finished list: `edit` is applied to the newest channels at
  // the time of saving. With the list of this render, two quick taps could undo each other. `now`
  // just goes along as what the event tells.
  function choose({ edit, now }: ChannelsChange) {
    save('kiss_server_channels', now, (newest) => ({ channels: edit(newest.channels) }));
  }

  return (
    <SettingsGroup
      title={title}
      detail={t('kissServer.channels.detail')}
      info={{ placement: 'kiss-server-channels', docs: 'kiss-server#channels', text: t('kissServer.channels.info') }}
    >
      <GroupBody>
        <ChannelChips label={title} chosen={channels} onChange={choose} />
      </GroupBody>
      <ToggleRow
        title={t('kissServer.transmit')}
        detail={t('kissServer.transmit.detail')}
        value={transmit}
        onChange={(on) => save('kiss_server_transmit', onOrOff(on), { transmit: on })}
      />
    </SettingsGroup>
  );
}

/**
 * A start time of 0 means that the server is off, and the tiles are left out then. Three zeros
 * after a start are shown, since they do say something.
 */
function Counters() {
  const t = useT();
  const counters = useEngineValue(({ kissServer }) => kissServer.counters);
  if (counters.startedAt === 0) return null;
  return (
    <SettingsGroup>
      <GroupBody>
        <CounterTiles
          tiles={(['heard', 'sent', 'refused'] as const).map((name) => ({
            label: t(`kissServer.counters.${name}`),
            count: counters[name],
          }))}
        />
      </GroupBody>
    </SettingsGroup>
  );
}

function Programs() {
  const { type } = useTheme();
  const t = useT();
  const { clock } = useClock();
  const programs = useEngineValue(({ kissServer }) => kissServer.clients);
  // The rest of the client, `counts`, goes into the message as it is, so its field names must
  // match the placeholders there. The rows are keyed by `id`, as `peer` is just the text that is
  // shown.
  return (
    <SettingsGroup title={t('kissServer.programs')}>
      {programs.length === 0 && (
        <GroupBody>
          <Text style={type.secondary}>{t('kissServer.programs.none')}</Text>
        </GroupBody>
      )}
      {programs.map(({ id, peer, since, ...counts }) => (
        <Fact key={id} name={peer} text={t('kissServer.programs.line', { time: clock(since), ...counts })} />
      ))}
    </SettingsGroup>
  );
}

function Sessions() {
  const t = useT();
  const { clock } = useClock();
  const channels = useEngineValue(({ config }) => config.channels);
  const links = useEngineValue(({ kissServer }) => kissServer.links);
  // Without sessions the whole section is left out, unlike the programs, which say that there are
  // none.
  if (links.length === 0) return null;

  // The order of the tests matters: a session that still calls is told as such whatever its
  // channel, and one that is up may have no channel to name.
  function describe({ phase, channelId, since, frames }: KissServerLink): string {
    const time = clock(since);
    if (phase === 'calling') return t('kissServer.links.calling', { time });
    if (channelId === null) return t('kissServer.links.upNoChannel', { time, frames });
    // A channel that is no longer in the settings is shown by its id.
    const channel = channels.find(({ id }) => id === channelId)?.name ?? channelId;
    return t('kissServer.links.up', { time, channel, frames });
  }

  return (
    <SettingsGroup title={t('kissServer.links')} detail={t('kissServer.links.detail')}>
      {links.map((link) => {
        // The pair of callsigns is also the key of the row, so it has to be unique among the
        // sessions.
        const stations = `${link.ours} ↔ ${link.theirs}`;
        return <Fact key={stations} name={stations} text={describe(link)} />;
      })}
    </SettingsGroup>
  );
}

function Fact({ name, text }: { readonly name: string; readonly text: string }) {
  const shared = useShared();
  const { type } = useTheme();
  return (
    <View style={shared.groupRow}>
      <View style={shared.rowText}>
        <Text style={type.packet}>{name}</Text>
        <Text style={type.caption}>{text}</Text>
      </View>
    </View>
  );
}

/**
 * Turns the server's events into entries for the list that the internet gateway's screen uses too.
 * A refusal gives its reason and is marked as a warning; a packet that went out names every
 * channel in `via`, joined by commas.
 */
function Activity() {
  const t = useT();
  const { clock } = useClock();
  const channels = useEngineValue(({ config }) => config.channels);
  const events = useEngineValue(({ kissServer }) => kissServer.events);
  // Events may outlast a channel's settings; its id stands in for the name then.
  const nameOf = (id: string) => channels.find((channel) => channel.id === id)?.name ?? id;
  return (
    <ActivityList
      title={t('kissServer.activity')}
      detail={t('kissServer.activity.detail')}
      empty={t('kissServer.activity.empty')}
      entries={events.map(({ at, peer, via, refused, summary, packetId }) => ({
        what: refused
          ? t('kissServer.activity.refused', {
              time: clock(at),
              peer,
              reason: t(KISS_SERVER_REFUSAL_LABEL[refused]),
            })
          : t('kissServer.activity.sent', { time: clock(at), peer, channels: via.map(nameOf).join(', ') }),
        warning: refused !== null,
        summary,
        packetId,
      }))}
    />
  );
}

const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  warning: { ...type.caption, color: stateColors.failed },
  address: { ...type.packet, fontSize: 15, lineHeight: 22, color: colors.text },
}));
