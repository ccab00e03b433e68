/*
 * Builds the gate's page out of small parts that each read their own piece of the engine's state
 * and save their own setting, so nothing is handed down but names. A change goes through
 * useSaveGateway as a patch with just the setting concerned, and the page shows it once it is in
 * the configuration. Settings appear step by step: those for transmitting need the way to the
 * internet switched on, and the roster also needs transmitting and positions.
 */
import { ScrollView, Text } from 'react-native';
import {
  IGATE_BLOCKER_LABEL,
  type IgateSettings,
  igateBlocker,
  igateChannelChoices,
  igateIsChannel,
  ROSTER_REJECTION_LABEL,
  reviewRoster,
} from '../../config/igate-settings';
import { useEngineValue, useLinkStatusValue } from '../../engine/use-engine';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  ForumLink,
  GroupBody,
  SettingsGroup,
  SettingsPage,
  StackedChoice,
  ToggleRow,
  useAside,
  useAsideShown,
  useShared,
  useTheme,
} from '../../ui';
import { discardText } from '../radio/link-state';
import { onOrOff } from '../settings/save-setting';
import { ActivityList } from './activity-list';
import { GatewayPage, GatewayStatus } from './gateway-page';
import { useSaveGateway } from './save-gateway';
import { StationLines } from './station-lines';
import { DEFAULT_TX_LIMIT_PER_FIVE_MINUTES, DEFAULT_TX_LIMIT_PER_MINUTE } from './tx-limiter';

/** Sets up the gate between the radios and APRS-IS, and shows what it does. */
export function IgateScreen() {
  const t = useT();
  const toInternet = useEngineValue(({ config }) => config.igate.toInternet);
  // The activity list shows in one place: in the pane beside the page where there is one,
  // otherwise at the end of the page. The pane's content is registered in either case, since a
  // hook can't be called conditionally.
  const activityBeside = useAsideShown();
  useAside('igate-activity', () => <ActivityBeside />);
  return (
    <GatewayPage title={t('igate.title')} intro={t('igate.intro')}>
      <Status />
      <SettingsGroup>
        <Switch setting="toInternet" told="igate_to_internet" />
        {toInternet && <Switch setting="directOnly" told="igate_direct_only" />}
        <ChannelChoice setting="isChannelId" side="aprs-is" words="isChannel" told="igate_is_channel" />
      </SettingsGroup>
      {toInternet && <ToRadio />}
      <ForumLink place="igate" />
      {!activityBeside && <Activity title={t('igate.activity')} />}
    </GatewayPage>
  );
}

/**
 * Sums up whether the gate works: a blocker in the settings comes first, then trouble that the
 * server's link reports.
 */
function Status() {
  const t = useT();
  const { toInternet, toRf } = useEngineValue(({ config }) => config.igate);
  const counters = useEngineValue(({ igate }) => igate.counters);
  const blocker = useEngineValue(({ config }) => igateBlocker(config.igate, config.channels, config.callsign));
  // Undefined when the gate has no APRS-IS channel. No link is found then, and the blocker has to
  // explain the state.
  const server = useEngineValue(({ config }) => igateIsChannel(config.igate, config.channels)?.id);
  const discarded = useLinkStatusValue(({ transports }) => {
    const link = transports.find(({ id }) => id === server);
    return link ? discardText(link) : null;
  });
  // One problem at a time: what the link discards, as with a login that was not verified, is told
  // only when the settings themselves are in order.
  const problem = blocker ? IGATE_BLOCKER_LABEL[blocker] : discarded;
  // Applies only while the way to the internet is on. With that off the status reads off, even if
  // toRf is still set.
  const live = toRf ? 'igate.status.live' : 'igate.status.receiveOnly';
  // Put together on each render, but shown only once a packet has been held back. The numbers are
  // the limiter's defaults, so the text follows when those change.
  const limited = t('igate.limited', {
    count: counters.limited,
    minute: DEFAULT_TX_LIMIT_PER_MINUTE,
    five: DEFAULT_TX_LIMIT_PER_FIVE_MINUTES,
  });
  return (
    <GatewayStatus
      title={t('igate.status')}
      status={t(toInternet ? live : 'igate.status.off')}
      blocker={problem ? t(problem) : null}
      isRunning={counters.startedAt > 0}
      tiles={(['toInternet', 'toRf', 'heard'] as const).map((name) => ({
        label: t(`igate.counters.${name}`),
        count: counters[name],
      }))}
      explained={t('igate.counters.heard.detail')}
      leftOut={counters.limited > 0 ? limited : null}
    />
  );
}

/**
 * Hiding a row does not reset its setting: the roster is still stored when positions are switched
 * off, and is there again when they come back.
 */
function ToRadio() {
  const { type } = useTheme();
  const t = useT();
  const { toRf, positions, roster } = useEngineValue(({ config }) => config.igate);
  // For the statistics the roster is told as its length, never as the callsigns in it.
  const save = useSaveGateway('igate');
  return (
    <SettingsGroup>
      <Switch setting="toRf" told="igate_to_rf" />
      {toRf && <ChannelChoice setting="rfChannelId" side="rf" words="rfChannel" told="igate_rf_channel" />}
      {toRf && <Switch setting="messages" told="igate_messages" />}
      {toRf && <Switch setting="positions" told="igate_positions" />}
      {toRf && positions && (
        <GroupBody>
          <Text style={type.caption}>{t('igate.positions.cost')}</Text>
          <StationLines
            label={t('igate.roster')}
            detail={t('igate.roster.detail', { example: 'N0CALL-*' })}
            placeholder={t('igate.roster.placeholder')}
            stored={roster}
            review={reviewRoster}
            reasons={ROSTER_REJECTION_LABEL}
            rejectedKey="igate.roster.rejected"
            onCommit={(entries) => save('igate_roster', String(entries.length), { roster: entries })}
          />
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

interface SwitchProps {
  /**
   * Serves as the key in the configuration and as part of the text keys, so a new switch needs
   * igate.<setting> and its .detail among the texts.
   */
  readonly setting: 'toInternet' | 'directOnly' | 'toRf' | 'messages' | 'positions';
  /** Its name in the usage statistics. */
  readonly told: string;
}

function Switch({ setting, told }: SwitchProps) {
  const t = useT();
  // The patch needs a cast because TypeScript widens a computed key of a union type to any string.
  const save = useSaveGateway('igate');
  return (
    <ToggleRow
      title={t(`igate.${setting}`)}
      detail={t(`igate.${setting}.detail`)}
      value={useEngineValue(({ config }) => config.igate[setting])}
      onChange={(on) => save(told, onOrOff(on), { [setting]: on } as Partial<IgateSettings>)}
    />
  );
}

interface ChannelChoiceProps {
  /**
   * Where the choice is stored. The texts have keys of their own, given by words, and side tells
   * which channels are offered.
   */
  readonly setting: 'isChannelId' | 'rfChannelId';
  readonly side: 'aprs-is' | 'rf';
  readonly words: 'isChannel' | 'rfChannel';
  readonly told: string;
}

function ChannelChoice({ setting, side, words, told }: ChannelChoiceProps) {
  const { type } = useTheme();
  const t = useT();
  // An empty id stands for the automatic choice, which is the first option in the list.
  const chosen = useEngineValue(({ config }) => config.igate[setting]);
  const channels = useEngineValue(({ config }) => config.channels);
  // The statistics learn only whether a channel was picked or left automatic, not which one.
  const save = useSaveGateway('igate');
  // Channels that are switched off stay in the list with a suffix, so a chosen one does not vanish
  // from it when it is turned off.
  const options = igateChannelChoices(channels, side).map(({ id, name, enabled }) => ({
    value: id,
    label: enabled ? name : t('channel.offSuffix', { name }),
  }));
  return (
    <GroupBody>
      <StackedChoice
        title={t(`igate.${words}`)}
        value={chosen}
        options={[{ value: '', label: t('igate.channel.automatic') }, ...options]}
        onChange={(id) => save(told, id === '' ? 'auto' : 'set', { [setting]: id } as Partial<IgateSettings>)}
      />
      <Text style={type.caption}>{t(`igate.${words}.detail`)}</Text>
    </GroupBody>
  );
}

/**
 * The title is left out in the side pane, whose page already bears it.
 */
function Activity({ title }: { readonly title?: string }) {
  const t = useT();
  const events = useEngineValue(({ igate }) => igate.events);
  return (
    <ActivityList
      title={title}
      empty={t('igate.activity.empty')}
      entries={events.map(({ direction, summary, packetId }) => ({
        what: t(`igate.activity.${direction}`),
        summary,
        packetId,
      }))}
    />
  );
}

/**
 * A page of its own for the side pane. It has no back button, as it stands next to the settings
 * rather than on top of them.
 */
function ActivityBeside() {
  const shared = useShared();
  const t = useT();
  return (
    <SettingsPage title={t('igate.activity')} back={false}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <Activity />
      </ScrollView>
    </SettingsPage>
  );
}
