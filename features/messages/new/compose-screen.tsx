/*
 * Lets the user pick a channel and type a recipient, then leaves for the conversation where the
 * message is written. ComposeScreen holds the two pieces of state, the channel id and the raw
 * entry, and on each render derives the channel, the verdict and the opening function from them.
 * The verdict steers the rest: it colours the field, supplies the note below it, and decides
 * whether Enter and the list's first row may open anything. Opening a group that isn't configured
 * also adds it to the settings.
 */
import { type Href, useRouter } from 'expo-router';
import { type Ref, useMemo, useRef, useState } from 'react';
import { ScrollView, Text, TextInput, type TextInputProps, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { findGroup, type MessageGroup } from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { type Translate, useT } from '../../../foundation/locale/i18n-provider';
import { noteApp } from '../../../foundation/logs/app-log';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import { takenByInputMethod } from '../../../native/input-method';
import {
  CloseButton,
  capitals,
  goBack,
  makeStyles,
  Touchable,
  UnderHead,
  useAnnounce,
  useShared,
  useTheme,
} from '../../../ui';
import type { ServiceField } from '../../services/manifest';
import { useServices } from '../../services/use-services';
import {
  BULLETIN_CHANNEL,
  type ComposeChannel,
  channelWords,
  deriveChannels,
  GROUP_CHANNEL,
  judgeRecipient,
  RADIO_CHANNEL,
} from './compose-channels';
import { ComposeList } from './compose-list';
import { writingPlace } from './compose-suggestions';

/** Begins a conversation: the way that a message takes, and to whom. It is written in the conversation itself. */
export function ComposeScreen() {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const insets = useSafeAreaInsets();
  const channels = useChannels();
  // Only the id is kept, because the channel objects are derived anew when the services or the
  // feature flag change.
  const [channelId, setChannelId] = useState(RADIO_CHANNEL.id);
  // If the chosen channel disappears, for instance when the group flag is switched off, the screen
  // falls back to radio. The id stays in the state, so the choice returns together with the
  // channel.
  const channel = channels.find(({ id }) => id === channelId) ?? RADIO_CHANNEL;
  const [entry, setEntry] = useState('');
  const { valid, problem } = useVerdict(channel, entry);
  // Checks nothing itself. Both users of it, the submit handler and the list, must hold it back
  // until the entry is valid.
  const open = useOpenWriting(channel, entry);
  const field = useRef<TextInput>(null);
  // Empty while the list has no known rows, and then the arrow key moves nothing.
  const firstKnown = useRef<View>(null);

  // The entry survives a change of channel and is judged again by the new one's rules: an empty
  // field is invalid for radio but valid for bulletins.
  function choose(id: string) {
    setChannelId(id);
    // Whoever picks with a mouse or the keyboard types on.
    field.current?.focus();
  }

  const head = (
    <>
      <View style={styles.header}>
        <CloseButton onPress={goBack} />
        <Text role="heading" aria-level={1} style={type.screenTitle}>
          {t('compose.title')}
        </Text>
      </View>
      <Channels channels={channels} chosen={channel} onChoose={choose} />
      <RecipientField
        ref={field}
        channel={channel}
        entry={entry}
        valid={valid}
        onChange={setEntry}
        onSubmit={() => valid && open()}
        onDown={() => firstKnown.current?.focus()}
      />
      <FieldNote channel={channel} entry={entry} problem={problem} />
    </>
  );
  return (
    <View style={[styles.screen, { paddingTop: insets.top }]}>
      <UnderHead head={head}>
        <ComposeList firstKnown={firstKnown} channel={channel} entry={entry} onWrite={valid ? open : null} />
      </UnderHead>
    </View>
  );
}

function useChannels(): readonly ComposeChannel[] {
  const services = useServices();
  const groupsOn = useFeatureFlag('group-messages');
  return useMemo(() => {
    const channels = deriveChannels(services.all);
    // Groups go to index 2, behind radio and bulletins and before the gateways: radio, bulletin,
    // group, sms. This relies on deriveChannels putting the two built-in channels first. toSpliced
    // returns a copy and leaves the derived array as it was.
    return groupsOn ? channels.toSpliced(2, 0, GROUP_CHANNEL) : channels;
  }, [services, groupsOn]);
}

/**
 * Groups and the own call are read from the engine, so a change in either brings a new verdict
 * without further typing.
 */
function useVerdict(channel: ComposeChannel, entry: string) {
  const groups = useEngineValue(({ config }) => config.messageGroups);
  const call = useEngineValue(({ identity }) => identity.call);
  return judgeRecipient(channel, entry, { groups, call });
}

/** Leaves for the place where a message to this recipient is written. */
function useOpenWriting(channel: ComposeChannel, entry: string): () => void {
  const router = useRouter();
  const config = useEngineValue(({ config: { messageGroups, groupStationSsids } }) => ({
    messageGroups,
    groupStationSsids,
  }));
  const groupsOn = useFeatureFlag('group-messages');
  const addGroup = useAddGroup();
  return () => {
    // The name is trimmed and put in capitals before it is stored. Navigation doesn't wait for the
    // settings to be saved, and needn't: the thread of a group is addressed by its name alone.
    if (channel.id === GROUP_CHANNEL.id) addGroup(entry.trim().toUpperCase());
    router.dismissTo(writingPlace(channel, entry, config, groupsOn) as Href);
  };
}

/**
 * Gives a function that adds a group once. New groups start enabled and with empty receiveVia and
 * sendVia lists; for receiving, the empty list is what the compose list words as everywhere.
 */
function useAddGroup(): (name: string) => void {
  const groups = useEngineValue(({ config }) => config.messageGroups);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  return (name) => {
    // A known group is left untouched, so writing to one that is switched off doesn't switch it
    // on.
    if (findGroup(groups, name)) return;
    const group: MessageGroup = { name, enabled: true, receiveVia: [], sendVia: [], offAt: null };
    // Looks again in the settings as they are when the update runs, since they may have changed
    // after this render. A group that has appeared meanwhile is not added twice.
    const add = (current: readonly MessageGroup[]) => (findGroup(current, name) ? current : [...current, group]);
    noteApp('message', `group ${name} added from Compose, on`);
    // The caller goes on at once; the update finishes on its own under this label.
    detached(
      'compose.addGroup',
      updateConfig(({ messageGroups }) => ({ messageGroups: add(messageGroups) })),
    );
  };
}

interface ChannelsProps {
  readonly channels: readonly ComposeChannel[];
  readonly chosen: ComposeChannel;
  readonly onChoose: (id: string) => void;
}

/**
 * A row of chips that acts as a radio group. Taps are handled while the keyboard is open; by
 * default the first tap would merely close it, and the choice would need a second.
 */
function Channels({ channels, chosen, onChoose }: ChannelsProps) {
  const styles = useStyles();
  const shared = useShared();
  const t = useT();
  return (
    <ScrollView
      horizontal
      role="radiogroup"
      aria-label={t('compose.title')}
      showsHorizontalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      style={styles.channels}
      contentContainerStyle={styles.channelRow}
    >
      {channels.map((channel) => {
        // Compared by id, as the channel objects may have been rebuilt since.
        const active = channel.id === chosen.id;
        return (
          <Touchable
            key={channel.id}
            role="radio"
            aria-checked={active}
            onPress={() => onChoose(channel.id)}
            style={[shared.chip, styles.chip, active && shared.chipActive]}
          >
            <Text style={[shared.chipText, active && shared.chipTextActive]}>{channelWords(channel.label, t)}</Text>
          </Touchable>
        );
      })}
    </ScrollView>
  );
}

interface RecipientFieldProps {
  readonly ref: Ref<TextInput>;
  readonly channel: ComposeChannel;
  readonly entry: string;
  readonly valid: boolean;
  readonly onChange: (entry: string) => void;
  readonly onSubmit: () => void;
  /** The arrow key that leads to the list below. */
  readonly onDown: () => void;
}

/**
 * Field types that aren't listed get the default keyboard. A field that takes a phone number or a
 * name needs letters too, which a phone pad can't give.
 */
const KEYBOARDS = new Map<ServiceField['type'], TextInputProps['keyboardType']>([
  ['phone', 'phone-pad'],
  ['phoneOrName', 'numbers-and-punctuation'],
  ['email', 'email-address'],
]);

/**
 * Examples for the built-in channels, which have no gateway field to bring a placeholder of its
 * own.
 */
const PLACEHOLDERS = new Map([
  [RADIO_CHANNEL.id, 'N0CALL-9'],
  [BULLETIN_CHANNEL.id, 'WX'],
  [GROUP_CHANNEL.id, 'CLUBNAME'],
]);

function RecipientField({ ref, channel, entry, valid, onChange, onSubmit, onDown }: RecipientFieldProps) {
  const styles = useStyles();
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const label = t('compose.to', { recipient: channelWords(channel.recipientLabel, t) });
  // Undefined for the built-in channels. They take their placeholder from the map and pass their
  // input through capitals, while a gateway's field receives the text as typed, since an address
  // or a name may depend on its case.
  const field = channel.gateway?.field;
  return (
    <View style={styles.recipient}>
      <Text style={type.sectionLabel}>{label}</Text>
      <TextInput
        ref={ref}
        value={entry}
        onSubmitEditing={onSubmit}
        onKeyPress={(event) => {
          // While an input method is composing, the arrow key belongs to its list of candidates
          // and must not move the focus away.
          if (event.nativeEvent.key !== 'ArrowDown' || takenByInputMethod(event.nativeEvent)) return;
          // Keeps the key from also moving the caret or scrolling the page.
          event.preventDefault();
          onDown();
        }}
        placeholder={field ? field.placeholder : PLACEHOLDERS.get(channel.id)}
        aria-label={label}
        autoFocus
        autoCorrect={false}
        autoCapitalize="none"
        {...(field ? { onChangeText: onChange } : capitals(onChange))}
        keyboardType={(field && KEYBOARDS.get(field.type)) ?? 'default'}
        style={[
          shared.input,
          styles.field,
          channel.id === RADIO_CHANNEL.id && entry !== '' && styles.callsign,
          entry.trim() !== '' && !valid && styles.invalid,
        ]}
      />
    </View>
  );
}

interface FieldNoteProps {
  readonly channel: ComposeChannel;
  readonly entry: string;
  readonly problem: string | null;
}

/** What the channel does, until something is typed; then what is wrong with that. */
function FieldNote({ channel, entry, problem }: FieldNoteProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  useAnnounce(problem);
  if (entry.trim() === '') return <Text style={[type.secondary, styles.note]}>{channelHint(channel, t)}</Text>;
  // An entry can be invalid without a stated problem, such as "12" for a gateway whose field has
  // no help text. Then no note appears, and the field's border and the absent first row are the
  // only signs.
  return problem !== null && <Text style={[type.secondary, styles.note, styles.problem]}>{problem}</Text>;
}

/**
 * SMS has wording of its own that comes before the gateway's description. What is left without a
 * gateway is radio, bulletin or group, which is why the id can be narrowed to those three keys.
 */
function channelHint({ id, gateway }: ComposeChannel, t: Translate): string {
  if (id === 'sms') return t('compose.hint.sms');
  return gateway?.manifest.description ?? t(`compose.hint.${id as 'radio' | 'bulletin' | 'group'}`);
}

/**
 * A ScrollView grows to fill its parent by default; flexGrow 0 on channels keeps the chips to
 * their own height.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  screen: { flex: 1, backgroundColor: colors.bg },
  header: { flexDirection: 'row', alignItems: 'center', gap: 16, paddingHorizontal: 18, paddingVertical: 12 },
  channels: { flexGrow: 0 },
  channelRow: { gap: 8, paddingHorizontal: 18 },
  chip: { backgroundColor: colors.surfaceRaised },
  recipient: { gap: 6, paddingHorizontal: 18, paddingTop: 16 },
  field: { ...type.body, height: 48, fontSize: 17, backgroundColor: colors.surfaceRaised },
  callsign: { ...type.callsign, fontSize: 17 },
  invalid: { borderColor: colors.dividerSoft },
  note: { paddingHorizontal: 20, paddingTop: 8 },
  problem: { color: stateColors.failed },
}));
