/*
 * Draws the settings page of the one channel that the route's id names, or a short notice when the
 * configuration holds no such channel. The channel is read from the engine's configuration and
 * handed down as a prop, and changes go back through one writer made for its id. The sections
 * written here keep no copy of the channel besides the name being typed. A plain field goes
 * through the writer's update, while a change of type or a removal gives writer.edit a function
 * from the old list of channels to the new one.
 */
import { useLocalSearchParams } from 'expo-router';
import { ScrollView, Text, TextInput, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  type Channel,
  channelById,
  channelDisplacedBy,
  channelProblem,
  channelTypeLabel,
  removeChannel,
  setChannelType,
} from '../../../links/channels/channel';
import {
  ChipChoice,
  confirmDialog,
  endEditing,
  FieldHeading,
  ForumLink,
  GroupBody,
  goBack,
  IconTrash,
  makeStyles,
  NothingToSet,
  routeParam,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  Touchable,
  useDraft,
  usePendingEdit,
  useShared,
  useTheme,
} from '../../../ui';
import { isUp, linkStateLine } from '../link-state';
import { useLink } from '../use-link';
import { type ChannelEditorProps, type ChannelWriter, useChannelWriter } from './channel-editor';
import { CHANNEL_EDITORS } from './channel-editors';
import { ChannelPathSection } from './channel-path-section';
import { offeredChannelTypes } from './channel-types';
import { limitedToChannel } from './limited-to-channel';
import { LinkDiagnosticsSection } from './link-diagnostics-section';
import { toggleChannel } from './toggle-channel';

/** One channel: whether it is on, what it is called, and how it reaches its radio or server. */
export function ChannelScreen() {
  const id = routeParam(useLocalSearchParams().id);
  const channel = useEngineValue(({ config }) => channelById(config.channels, id));
  // The key makes React build a new page when the route names another channel, so a half-typed
  // name can't carry over to it.
  return channel ? <ChannelPage key={id} channel={channel} /> : <NoChannel />;
}

/**
 * For the sections that need more of the writer than update; Name makes do with update alone.
 */
interface ChannelProps {
  readonly channel: Channel;
  readonly writer: ChannelWriter;
}

function ChannelPage({ channel }: { readonly channel: Channel }) {
  const shared = useShared();
  const writer = useChannelWriter(channel.id);
  // The capital letter matters, since JSX takes a lower-case tag for a built-in element and not
  // for a variable. Choosing another type in CarriedBy changes what is looked up here.
  const Editor = CHANNEL_EDITORS[channel.type];
  return (
    <SettingsPage title={channel.name}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <SettingsGroup>
          <OnOff channel={channel} writer={writer} />
          <Name channel={channel} update={writer.update} />
        </SettingsGroup>
        <Editor channel={channel} update={writer.update} />
        <ChannelPathSection channel={channel} update={writer.update} />
        <CarriedBy channel={channel} writer={writer} />
        <LinkDiagnosticsSection channel={channel} />
        <Remove channel={channel} writer={writer} />
        <ForumLink place="channel" />
      </ScrollView>
    </SettingsPage>
  );
}

function NoChannel() {
  const t = useT();
  return (
    <SettingsPage title={t('channel.missing.title')}>
      <NothingToSet why={t('channel.missing.body')} />
    </SettingsPage>
  );
}

function OnOff({ channel, writer }: ChannelProps) {
  const t = useT();
  const callsign = useEngineValue(({ config }) => config.callsign);
  // Undefined when turning this channel on would displace none by that rule; detail() then falls
  // back to the plain text for "off".
  const displaced = useEngineValue(({ config }) => channelDisplacedBy(config.channels, channel.id)?.name);
  const problem = channelProblem(channel, { callsign });
  const link = useLink(channel.id);

  // The order decides: a problem hides everything else, on or off. A channel that is on shows its
  // link, with "in set" put before the state once the link is up, and reads as connecting while
  // there is no link yet. The channel it would displace is named just for one that is off.
  function detail(): string {
    if (problem !== null) return problem;
    if (channel.enabled && link && isUp(link)) return `${t('channel.inSet')} · ${linkStateLine(link)}`;
    if (channel.enabled) return link ? linkStateLine(link) : t('transport.state.connecting');
    if (displaced === undefined) return t('channel.offDetail');
    return t('channel.displaces', { other: displaced, type: t(`channel.type.${channel.type}`) });
  }

  // The switch is locked only while the channel is off and has a problem. One that is on can still
  // be turned off, whatever problem has come up since.
  return (
    <ToggleRow
      title={t(channel.enabled ? 'common.on' : 'common.off')}
      detail={detail()}
      value={channel.enabled}
      disabled={!channel.enabled && problem !== null}
      onChange={(on) => detached('channel.enabled', toggleChannel(writer, channel, on))}
    />
  );
}

function Name({ channel, update }: ChannelEditorProps) {
  const shared = useShared();
  const t = useT();
  const [text, type] = useDraft(channel.name);
  // Committing "  Base " shows and stores "Base". Blank text puts the present name back in the
  // field and stores nothing, so a channel can't lose its name here, and an unchanged name causes
  // no write.
  const edit = usePendingEdit(() => {
    const name = text.trim();
    type(name || channel.name);
    if (name !== '' && name !== channel.name) update({ name });
  });
  return (
    <GroupBody>
      <View>
        <FieldHeading label={t('channel.name')} info={{ placement: 'channel.name', text: t('channel.name.help') }} />
        <TextInput
          aria-label={t('channel.name')}
          value={text}
          placeholder={channelTypeLabel(channel.type)}
          autoCorrect={false}
          style={shared.input}
          onChangeText={(typed) => {
            type(typed);
            edit.edited();
          }}
          {...endEditing(edit.commit)}
        />
      </View>
    </GroupBody>
  );
}

/**
 * The chips come from offeredChannelTypes, so a stored type that is not offered on this platform
 * matches none of them. The choice goes through writer.edit because setChannelType works on the
 * whole list.
 */
function CarriedBy({ channel, writer }: ChannelProps) {
  const t = useT();
  const label = t('channel.carriedBy');
  return (
    <SettingsGroup title={label} info={{ placement: 'channel.carriedBy', text: t('channel.carriedBy.help') }}>
      <GroupBody>
        <ChipChoice
          label={label}
          value={channel.type}
          options={offeredChannelTypes().map((value) => ({ value, label: t(`channel.type.${value}`) }))}
          onChange={(type) =>
            detached(
              'channel.type',
              writer.edit((channels) => setChannelType(channels, channel.id, type)),
            )
          }
        />
      </GroupBody>
    </SettingsGroup>
  );
}

function Remove({ channel, writer }: ChannelProps) {
  const shared = useShared();
  const styles = useStyles();
  const { stateColors } = useTheme();
  const t = useT();
  const config = useEngineValue((engine) => engine.config);

  // What is limited to the channel has to be gathered while the channel is still there, so that
  // the question can name it before anything is lost.
  async function remove() {
    const limited = limitedToChannel(channel.id, config, t);
    // False when nothing is limited to the channel; filter(Boolean) below then drops it, and the
    // body ends without an empty paragraph.
    const alsoLimited = limited.length > 0 && t('channel.remove.alsoLimited', { what: limited.join(', ') });
    const confirmed = await confirmDialog({
      title: t('channel.remove.confirmTitle', { name: channel.name }),
      body: [t('channel.remove.confirmBody'), alsoLimited].filter(Boolean).join('\n\n'),
      cancelText: t('channel.remove.keep'),
      confirmText: t('channel.remove.confirm'),
      destructive: true,
    });
    if (!confirmed) return;
    // Leaving comes before the write: with the channel gone from the configuration, this page
    // would turn into the "missing" notice while still on screen.
    goBack();
    await writer.edit((channels) => removeChannel(channels, channel.id));
  }

  return (
    <Touchable
      role="button"
      onPress={() => detached('channel.remove', remove())}
      style={[shared.smallButton, styles.remove]}
    >
      <IconTrash color={stateColors.failed} />
      <Text style={[shared.smallButtonText, styles.removeText]}>{t('channel.remove')}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ stateColors }) => ({
  remove: {
    flexDirection: 'row',
    alignSelf: 'flex-start',
    gap: 6,
    marginHorizontal: 14,
    marginTop: 12,
    backgroundColor: stateColors.failedSubtle,
    borderColor: stateColors.failedSubtle,
  },
  removeText: { color: stateColors.failed },
}));
