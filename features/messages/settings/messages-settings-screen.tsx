/*
 * Draws the page of message settings that hold for the whole station, one section for each
 * subject. The sections read the engine's config themselves and save at once when something is
 * picked, so there is no form state and no save button. Switches, lists of choices and rows of
 * numbers save a single config key through `useSaveSetting`, while the sending channels are edited
 * through `updateConfig`. The groups section only sums up and leads to a page of its own, and the
 * offer of recent messages is left to its hook.
 */
import { useRouter } from 'expo-router';
import { ScrollView, Text } from 'react-native';
import type { AppConfig } from '../../../config/app-config';
import {
  MESSAGE_RETRY_ATTEMPTS,
  MESSAGE_RETRY_SECONDS,
  type MessageGroup,
  retryLadderSeconds,
} from '../../../config/message-settings';
import { useEngineValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { useFeatureFlag } from '../../../foundation/remote/feature-flags';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import {
  ChoiceRow,
  GroupBody,
  LearnMore,
  NavRow,
  SettingsGroup,
  SettingsPage,
  ToggleRow,
  useShared,
  useTheme,
} from '../../../ui';
import { useSaveSetting } from '../../settings/save-setting';
import { BrowserNotificationsCard } from './browser-notifications';
import { ChannelChips, type ChannelsChange } from './channel-chips';
import { OptionList, type OptionListProps } from './option-list';
import { useRecentMessages } from './recent-messages';

/** How the whole station sends, numbers, repeats and files its messages. */
export function MessagesSettingsScreen() {
  const shared = useShared();
  const t = useT();
  return (
    <SettingsPage title={t('messagesSettings.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <BrowserNotificationsCard />
        <Conversations />
        <Groups />
        <MessageNumber />
        <LongMessages />
        <RetrySchedule />
        <Route />
        <SendVia />
        <RetryWhenHeard />
        <LearnMore slug="messaging" placement="settings-messages" />
      </ScrollView>
    </SettingsPage>
  );
}

function Conversations() {
  const t = useT();
  // Null while there is nothing to offer, and then the row is left out. A press on the row does
  // nothing while the switch for missed messages is off; the hook sees to that.
  const recent = useRecentMessages();
  return (
    <SettingsGroup title={t('messagesSettings.conversations.title')}>
      <Switch setting="groupStationSsids" words="groupSsids" docs="messaging" />
      <Switch setting="joinMessageParts" words="joinParts" docs="messaging#messages-in-parts" />
      {HAS_BACK_END && <Switch setting="missedMessages" words="missed" docs="messaging#missed-messages" />}
      {recent && (
        <NavRow
          title={t('messagesSettings.recent')}
          status={t(recent.status)}
          statusLines={3}
          onPress={recent.download}
        />
      )}
    </SettingsGroup>
  );
}

/**
 * `setting` is the config key that is read and written, and `words` picks the texts: 'groupSsids'
 * stands for messagesSettings.groupSsids and for the same key with .detail and .info after it. The
 * two differ in spelling, so they have to be passed as a matching pair. `docs` may end in an
 * anchor, as in 'messaging#missed-messages'.
 */
interface SwitchProps {
  readonly setting: 'groupStationSsids' | 'joinMessageParts' | 'missedMessages';
  readonly words: 'groupSsids' | 'joinParts' | 'missed';
  readonly docs: string;
}

function Switch({ setting, words, docs }: SwitchProps) {
  const t = useT();
  const save = useSaveSetting();
  // The value is read by a hook inside the element. This works because nothing returns before it;
  // an early return above would change the order of hooks between draws.
  return (
    <ToggleRow
      title={t(`messagesSettings.${words}`)}
      detail={t(`messagesSettings.${words}.detail`)}
      info={{ placement: `messages.${words}`, docs, text: t(`messagesSettings.${words}.info`) }}
      value={useEngineValue(({ config }) => config[setting])}
      onChange={(on) => save(setting, on)}
    />
  );
}

function Groups() {
  const t = useT();
  const router = useRouter();
  const available = useFeatureFlag('group-messages');
  const groups = useEngineValue(({ config }) => config.messageGroups);
  // Stands below the hooks, which have to run in the same order whether the feature is on or off.
  if (!available) return null;

  const namesOf = (some: readonly MessageGroup[]) => some.map(({ name }) => name).join(', ');
  const on = namesOf(groups.filter(({ enabled }) => enabled));
  const off = namesOf(groups.filter(({ enabled }) => !enabled));
  // A side without groups gives an empty string, which is filtered out so that no separator is
  // left over. With CLUB1 on and CLUB2 off, the two phrases are joined by ' · '. With no groups at
  // all the joined text is empty, and the row falls back to its text for none.
  const status = [
    on && t('messagesSettings.groups.on', { names: on }),
    off && t('messagesSettings.groups.off', { names: off }),
  ].filter(Boolean);
  return (
    <SettingsGroup title={t('messagesSettings.groups.title')} detail={t('messagesSettings.groups.detail')}>
      <NavRow
        title={t('messagesSettings.groups.row')}
        status={status.join(' · ') || t('messagesSettings.groups.none')}
        onPress={() => router.push('/settings/message-groups')}
      />
    </SettingsGroup>
  );
}

/**
 * The settings whose values are picked from a list of sentences. `Choice` ties its options to the
 * type of the one setting, so a value that the config doesn't know fails to compile.
 */
type ChoiceSetting = 'messageIdMode' | 'longMessages' | 'messageRoute' | 'retryWhenHeard';

/**
 * Only the label and the options come from the caller. `Choice` adds the value and the handler
 * itself, from the same `setting`, so that what is read and what is saved can't differ.
 */
interface ChoiceProps<Setting extends ChoiceSetting>
  extends Pick<OptionListProps<AppConfig[Setting]>, 'label' | 'options'> {
  readonly setting: Setting;
}

function Choice<Setting extends ChoiceSetting>({ setting, ...list }: ChoiceProps<Setting>) {
  const save = useSaveSetting();
  const value = useEngineValue(({ config }) => config[setting]);
  // `OptionList` reports a pick only when it differs from `value`, so pressing the chosen row
  // again saves nothing.
  return <OptionList {...list} value={value} onChange={(picked) => save(setting, picked)} />;
}

/**
 * `as const` keeps each value and word a literal type. The options need that to fit the config,
 * and the text keys built from `words` need it to be checked.
 */
const NUMBERINGS = [
  { value: 'reply-ack', words: 'replyAck', sample: '{A7}' },
  { value: 'numbered', words: 'numbered', sample: '{A7' },
  { value: 'none', words: 'none', sample: '—' },
] as const;

function MessageNumber() {
  const t = useT();
  const title = t('messagesSettings.numbering.title');
  // `words` is taken out here because it only serves to find the texts. The value and the sample
  // go on to the list unchanged.
  const options = NUMBERINGS.map(({ words, ...option }) => ({
    ...option,
    label: t(`messagesSettings.option.${words}.label`),
    detail: t(`messagesSettings.option.${words}.detail`),
  }));
  return (
    <SettingsGroup title={title} detail={t('messagesSettings.intro')}>
      <Choice setting="messageIdMode" label={title} options={options} />
    </SettingsGroup>
  );
}

/**
 * Shown in this order. The values serve as text keys too, so they need no separate `words`.
 */
const LONG_MESSAGES = ['off', 'auto', 'always'] as const;

function LongMessages() {
  const t = useT();
  const { type } = useTheme();
  // Pairs of a callsign and the choice made for it, 'on' or 'off', which are listed below the
  // general choice.
  const stations = useEngineValue(({ config }) => Object.entries(config.longMessageStations));
  const title = t('messagesSettings.long.title');
  const options = LONG_MESSAGES.map((value) => ({
    value,
    label: t(`messagesSettings.long.option.${value}.label`),
    detail: t(`messagesSettings.long.option.${value}.detail`),
  }));

  // Gives the callsigns with this choice as one text, such as 'Q1ABC, Q1ABC-7'. If there are none
  // the text is empty, and its caption isn't drawn.
  const callsignsWith = (choice: 'on' | 'off') =>
    stations
      .filter(([, chosen]) => chosen === choice)
      .map(([callsign]) => callsign)
      .join(', ');
  const on = callsignsWith('on');
  const off = callsignsWith('off');
  return (
    <SettingsGroup
      title={title}
      detail={t('messagesSettings.long.intro')}
      info={{ placement: 'messages.long', docs: 'messaging#long-messages', text: t('messagesSettings.long.info') }}
    >
      <Choice setting="longMessages" label={title} options={options} />
      {stations.length > 0 && (
        <GroupBody>
          {on && <Text style={type.caption}>{t('messagesSettings.long.stationsOn', { callsigns: on })}</Text>}
          {off && <Text style={type.caption}>{t('messagesSettings.long.stationsOff', { callsigns: off })}</Text>}
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

function RetrySchedule() {
  const t = useT();
  const { type } = useTheme();
  // Whole minutes, and never fewer than 1: a ladder of 20 s would round to 0 and is shown as 1,
  // while one of 100 s is shown as 2.
  const minutes = useEngineValue(({ config }) => Math.max(1, Math.round(retryLadderSeconds(config) / 60)));
  return (
    <SettingsGroup title={t('messagesSettings.schedule.title')} detail={t('messagesSettings.schedule.intro')}>
      <NumberChoice
        setting="messageRetrySeconds"
        words="first"
        offered={MESSAGE_RETRY_SECONDS}
        labelOf={(count) => ({ label: t('messagesSettings.schedule.seconds', { count }) })}
      />
      <NumberChoice
        setting="messageRetryAttempts"
        words="attempts"
        offered={MESSAGE_RETRY_ATTEMPTS}
        labelOf={(count) => ({ label: String(count), a11y: t('messagesSettings.schedule.attempts.a11y', { count }) })}
      />
      <GroupBody>
        <Text style={type.caption}>{t('messagesSettings.schedule.summary', { count: minutes })}</Text>
      </GroupBody>
    </SettingsGroup>
  );
}

type NumberSetting = 'messageRetrySeconds' | 'messageRetryAttempts';

interface NumberChoiceProps<Setting extends NumberSetting> {
  /**
   * The numbers in `offered` have the type of this very setting, so the seconds can't be offered
   * for the attempts by mistake if their types differ.
   */
  readonly setting: Setting;
  readonly words: 'first' | 'attempts';
  readonly offered: readonly AppConfig[Setting][];
  /**
   * `a11y` is for a label that says too little by itself, such as the bare number of attempts.
   */
  readonly labelOf: (value: AppConfig[Setting]) => { readonly label: string; readonly a11y?: string };
}

function NumberChoice<Setting extends NumberSetting>({ setting, words, offered, labelOf }: NumberChoiceProps<Setting>) {
  const t = useT();
  const save = useSaveSetting();
  const current = useEngineValue(({ config }) => config[setting]);

  // The row deals in strings, so the pick is looked up among the offered numbers: '10' gives back
  // 10, in the type that the setting needs. A string that matches none is dropped, and so is the
  // value that already holds.
  function choose(picked: string) {
    const value = offered.find((number) => String(number) === picked);
    if (value !== undefined && value !== current) save(setting, value);
  }

  return (
    <ChoiceRow
      title={t(`messagesSettings.schedule.${words}`)}
      detail={t(`messagesSettings.schedule.${words}.detail`)}
      value={String(current)}
      options={offered.map((number) => ({ value: String(number), ...labelOf(number) }))}
      onChange={choose}
    />
  );
}

/**
 * `value` is what the config keeps, and `words` is its spelling in the text keys: 'rf-first' finds
 * its label under rfFirst.
 */
const ROUTES = [
  { value: 'all', words: 'all' },
  { value: 'rf-first', words: 'rfFirst' },
  { value: 'internet-first', words: 'internetFirst' },
  { value: 'rf', words: 'rf' },
  { value: 'internet', words: 'internet' },
] as const;

function Route() {
  const t = useT();
  const title = t('messagesSettings.route.title');
  const options = ROUTES.map(({ value, words }) => ({
    value,
    label: t(`messagesSettings.route.option.${words}.label`),
    detail: t(`messagesSettings.route.option.${words}.detail`),
  }));
  return (
    <SettingsGroup title={title} detail={t('messagesSettings.route.intro')}>
      <Choice setting="messageRoute" label={title} options={options} />
    </SettingsGroup>
  );
}

function SendVia() {
  const t = useT();
  const { type } = useTheme();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const chosen = useEngineValue(({ config }) => config.messageSendVia);
  const title = t('messagesSettings.sendVia.title');

  // `now` is only reported. What is saved comes from `edit`, applied to the list that
  // `updateConfig` passes in, since `chosen` may be older than the config by then.
  function change({ edit, now }: ChannelsChange) {
    trackSettingChanged('message_send_via', now);
    detached(
      'settings.messageSendVia',
      updateConfig(({ messageSendVia }) => ({ messageSendVia: edit(messageSendVia) })),
    );
  }

  // An empty list means that no channel is singled out, so the caption then speaks of everywhere.
  return (
    <SettingsGroup title={title} detail={t('messagesSettings.sendVia.intro')}>
      <GroupBody>
        <ChannelChips label={title} chosen={chosen} onChange={change} />
        <Text style={type.caption}>
          {t(chosen.length > 0 ? 'messagesSettings.sendVia.named' : 'messagesSettings.sendVia.everywhere')}
        </Text>
      </GroupBody>
    </SettingsGroup>
  );
}

/**
 * As with the long messages, each value is also its own text key.
 */
const RETRIES_WHEN_HEARD = ['ask', 'always', 'never'] as const;

function RetryWhenHeard() {
  const t = useT();
  const title = t('messagesSettings.retry.title');
  const options = RETRIES_WHEN_HEARD.map((value) => ({
    value,
    label: t(`messagesSettings.retry.option.${value}.label`),
    detail: t(`messagesSettings.retry.option.${value}.detail`),
  }));
  return (
    <SettingsGroup title={title} detail={t('messagesSettings.retry.intro')}>
      <Choice setting="retryWhenHeard" label={title} options={options} />
    </SettingsGroup>
  );
}
