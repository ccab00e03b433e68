/*
 * Shows the settings of an APRS-IS channel: whether it transmits, which server it uses, the filter
 * in force and the stations being followed. What is stored in the channel leads: edits go out
 * through update and come back as a new channel, from which the chosen region is worked out again.
 * Only the typed drafts and the request to see the custom fields are local, and both are held by
 * the server section, above the fields. The filter is just displayed here, with a button to the
 * page that edits it.
 */
import { router } from 'expo-router';
import { useState } from 'react';
import { Text, TextInput, type TextInputProps, View } from 'react-native';
import { extraIdentityTexts } from '../../../config/identities';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { resolveChannelFilter } from '../../../links/aprs-is/aprs-is-filter';
import {
  APRS_IS_REGIONS,
  DEFAULT_APRS_IS_HOST,
  DEFAULT_APRS_IS_PORT,
  regionForHost,
} from '../../../links/aprs-is/aprs-is-servers';
import { formatHostPort, parseHostPort } from '../../../links/channels/host-port';
import type { Buddy } from '../../../messaging/buddies';
import {
  ascii,
  Callsign,
  ChipChoice,
  endEditing,
  GroupBody,
  makeStyles,
  SettingsGroup,
  ToggleRow,
  Touchable,
  useClock,
  useDraft,
  usePendingEdit,
  useShared,
  useTextScale,
  useTheme,
} from '../../../ui';
import type { ChannelEditorProps } from './channel-editor';
import { readPort } from './read-port';

/** A server of APRS-IS, and what it sends to the station. */
export function AprsIsChannelEditor({ channel, update }: ChannelEditorProps) {
  const t = useT();
  const { isTransmit } = channel;
  return (
    <>
      <SettingsGroup>
        <ToggleRow
          title={t('aprsis.transmit')}
          detail={t(isTransmit ? 'aprsis.transmit.on' : 'aprsis.transmit.off')}
          value={isTransmit}
          onChange={(on) => update({ isTransmit: on })}
        />
      </SettingsGroup>
      <Server channel={channel} update={update} />
      <Filter channel={channel} />
      <Following />
    </>
  );
}

/**
 * Stands among the region ids as a value of the same choice, so no region may have it as its id.
 */
const CUSTOM = 'custom';

function Server({ channel, update }: ChannelEditorProps) {
  const { type } = useTheme();
  const t = useT();
  const { isHost, isPort, isCustomHost } = channel;
  const address = formatHostPort(isHost, isPort);
  const region = regionForHost(isHost);
  // The fields show as soon as they are asked for, while the region's server still stands. The next server, wherever it
  // was chosen, decides anew.
  const [askedAt, setAskedAt] = useState<string | null>(null);
  // Setting state while rendering makes React render again at once, before anything with the old
  // value is shown. The request holds the address at which it was made, so a change of host or
  // port from anywhere ends it.
  if (askedAt !== null && askedAt !== address) setAskedAt(null);
  // A host outside the regions shows the fields in any case; the host of a region shows them only
  // while they are asked for.
  const isCustom = !region || askedAt !== null;
  const fields = useServerFields({ channel, update });

  function choose(chosen: string) {
    if (chosen === CUSTOM) {
      setAskedAt(address);
      // Going back to a remembered server changes the address and so ends the request just made,
      // but the fields stay, because that host belongs to no region. With nothing remembered,
      // nothing is saved and the fields start from the region's server.
      if (region && isCustomHost !== '') update({ isHost: isCustomHost });
      return;
    }
    setAskedAt(null);
    const host = APRS_IS_REGIONS.find(({ id }) => id === chosen)?.host;
    // Pressing the region already in use saves nothing. When a server of one's own is left for a
    // region, it is remembered in the same update, so that the custom choice can bring it back.
    // The port isn't touched.
    if (host && host !== isHost) update({ isHost: host, ...(!region && isHost !== '' && { isCustomHost: isHost }) });
  }

  return (
    <SettingsGroup title={t('aprsis.section.server')}>
      <GroupBody>
        <ChipChoice
          label={t('aprsis.section.server')}
          value={isCustom ? CUSTOM : region.id}
          options={[
            ...APRS_IS_REGIONS.map(({ id, label }) => ({ value: id, label: id.toUpperCase(), a11y: label })),
            { value: CUSTOM, label: t('aprsis.region.customLabel'), a11y: t('aprsis.region.customA11y') },
          ]}
          onChange={choose}
        />
        {isCustom ? (
          <CustomServer {...fields} />
        ) : (
          <Text style={type.caption}>{t('aprsis.region.selected', { label: region.label, address })}</Text>
        )}
      </GroupBody>
    </SettingsGroup>
  );
}

interface ServerFields {
  readonly host: TextInputProps;
  readonly port: TextInputProps;
}

/** The two fields keep what is typed also while a region hides them, so that choosing one doesn't save it over that. */
function useServerFields({ channel, update }: ChannelEditorProps): ServerFields {
  const { isHost, isPort, isCustomHost } = channel;
  const [host, typeHost] = useDraft(isHost);
  const [port, typePort] = useDraft(String(isPort));

  const hostEdit = usePendingEdit(() => {
    // Lists of servers name the port behind the host.
    const { host: typed, port: named } = parseHostPort(host);
    // A host that comes out empty saves nothing and leaves the field as it was typed.
    if (typed === '') return;
    typeHost(typed);
    const isCustom = regionForHost(typed) === null;
    // Skips the save only if host, port and remembered server would all stay the same; the last
    // check lets a custom host that is in use but not yet remembered be stored. With
    // "is.club.example:20152" the named port 20152 is saved along with the host, while a host
    // without a port leaves the stored port alone. The host of a region is saved without becoming
    // the remembered server.
    if (typed === isHost && (named ?? isPort) === isPort && (!isCustom || typed === isCustomHost)) return;
    update({ isHost: typed, ...(isCustom && { isCustomHost: typed }), ...(named !== null && { isPort: named }) });
  });
  const portEdit = usePendingEdit(() => {
    const typed = readPort(port);
    // Null means that no port could be read: the field returns to the stored one, and nothing is
    // saved.
    typePort(String(typed ?? isPort));
    if (typed !== null && typed !== isPort) update({ isPort: typed });
  });

  return {
    host: {
      value: host,
      onChangeText(text) {
        typeHost(text);
        hostEdit.edited();
      },
      ...endEditing(hostEdit.commit),
    },
    port: {
      value: port,
      onChangeText(text) {
        typePort(text);
        portEdit.edited();
      },
      ...endEditing(portEdit.commit),
    },
  };
}

function CustomServer({ host, port }: ServerFields) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  return (
    <>
      <Text style={type.caption}>{t('aprsis.custom.help')}</Text>
      <View style={styles.address}>
        <TextInput
          aria-label={t('channel.network.host')}
          placeholder={DEFAULT_APRS_IS_HOST}
          {...ascii}
          autoCapitalize="none"
          autoCorrect={false}
          style={[shared.input, styles.host]}
          {...host}
        />
        <TextInput
          aria-label={t('channel.network.port')}
          placeholder={String(DEFAULT_APRS_IS_PORT)}
          inputMode="numeric"
          style={[shared.input, { width: 96 * useTextScale() }]}
          {...port}
        />
      </View>
    </>
  );
}

function Filter({ channel }: Pick<ChannelEditorProps, 'channel'>) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The text depends on the callsign and the further identities as well as on the channel, so it
  // is worked out from the engine's configuration and follows changes there too.
  const filter = useEngineValue(({ config }) =>
    resolveChannelFilter(channel, config.callsign, null, extraIdentityTexts(config)),
  );
  // A filter of blanks alone counts as none, and the caption then tells the range of the automatic
  // one.
  const isOwn = channel.isFilter.trim() !== '';
  return (
    <SettingsGroup title={t('aprsis.section.filter')}>
      <GroupBody>
        <Text style={type.caption}>
          {isOwn ? t('aprsis.filter.custom') : t('aprsis.filter.automatic', { range: channel.isRangeKm })}
        </Text>
        <Text numberOfLines={2} style={type.packet}>
          {filter}
        </Text>
        <Touchable
          role="button"
          onPress={() => router.push({ pathname: '/is-filter', params: { id: channel.id } })}
          style={[shared.smallButton, styles.edit]}
        >
          <Text style={shared.smallButtonText}>{t('aprsis.filter.edit')}</Text>
        </Touchable>
      </GroupBody>
    </SettingsGroup>
  );
}

/** The stations that the server sends for a while because the operator has to do with them. */
function Following() {
  const t = useT();
  const buddies = useEngineValue((engine) => engine.aprsIsBuddies);
  // Without this, the heading would stand over an empty group.
  if (buddies.length === 0) return null;
  return (
    <SettingsGroup
      title={t('aprsis.section.following')}
      info={{ placement: 'aprsis.following', docs: 'connect-to-aprs-is', text: t('aprsis.following.help') }}
    >
      {buddies.map((buddy) => (
        <Followed key={buddy.callsign} buddy={buddy} />
      ))}
    </SettingsGroup>
  );
}

function Followed({ buddy: { callsign, expiresAt, kind, group } }: { readonly buddy: Buddy }) {
  const styles = useStyles();
  const { type } = useTheme();
  const { clock } = useClock();
  const t = useT();
  // Put directly before the time, so the translated text has to bring its own separator. A net
  // without a group gets no prefix.
  const net = kind === 'net' && group ? t('aprsis.following.net', { group }) : '';
  return (
    <View style={styles.followed}>
      <Callsign value={callsign} />
      <Text style={type.caption}>{net + t('aprsis.following.until', { time: clock(expiresAt) })}</Text>
    </View>
  );
}

const useStyles = makeStyles(() => ({
  address: { flexDirection: 'row', flexWrap: 'wrap', gap: 10 },
  host: { flexGrow: 1, flexShrink: 1, flexBasis: 140, minWidth: 0 },
  edit: { alignSelf: 'flex-start' },
  followed: { paddingHorizontal: 16, paddingVertical: 10, gap: 2 },
}));
