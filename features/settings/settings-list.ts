/*
 * Turns facts about the station into the list of all settings, where each row carries its title
 * and a summary of its present value. The caller gathers the facts, and settingsTopics lays out
 * one table in the order of the screen, with small functions wording the longer summaries. A row
 * that doesn't apply stands in the table as false; the last step takes those out, and then the
 * topics left empty. Nothing is kept between calls, so changed facts need a new call.
 */
import type { AppConfig } from '../../config/app-config';
import { visible } from '../../config/message-templates';
import { clockTime } from '../../foundation/locale/format-time';
import type { Translate } from '../../foundation/locale/i18n-provider';
import { deviceLanguage, languageName } from '../../foundation/locale/language';
import { formatMinute } from '../../foundation/time/clock-text';
import type { MessageKey } from '../../i18n/catalog';
import { ABSENT_PLACES } from '../../ui/navigation/absent-places';
import { mapCacheLabel } from '../basemap/map-cache-options';

/** What the list of all settings tells about the station. */
export interface SettingsFacts {
  readonly config: AppConfig;
  /**
   * Handed to the message as it is, so the names of the two fields have to match its placeholders.
   */
  readonly links: { readonly connected: number; readonly total: number };
  /**
   * For this and the three counts below, 0 has a message of its own instead of a "0" in the text.
   */
  readonly blocked: number;
  readonly stationQueries: number;
  readonly userServices: number;
  readonly deviceIds: number;
  /**
   * isCounted decides whether the row is there at all, isAllowed whether its switch is on.
   */
  readonly usage: { readonly isCounted: boolean; readonly isAllowed: boolean };
  /** Somebody receives reports of crashes, and answers questions. */
  readonly hasBackEnd: boolean;
  readonly hasForum: boolean;
  readonly onComputer: boolean;
  /**
   * In milliseconds. The display row shows it as a sample of the chosen clock format.
   */
  readonly now: number;
}

type SettingsPageRoute = `/settings/${string}`;
/**
 * These are names of settings, but the state of 'analyticsConsent' comes from the usage facts; the
 * others are read from the config.
 */
export type ListedSwitch =
  'mapSosButton' | 'worldEnabled' | 'showServiceCommands' | 'analyticsConsent' | 'crashReporting';

export type ListedAction = 'radio' | 'forum' | 'support';

/**
 * The kinds are told apart by which of action, page or setting is present. A status is finished
 * text, while a switch's detail is still a message key that the screen has to translate.
 */
export type SettingsRow =
  | { readonly action: ListedAction; readonly title: MessageKey; readonly status: string }
  | { readonly page: SettingsPageRoute; readonly title: MessageKey; readonly status?: string }
  | { readonly setting: ListedSwitch; readonly title: MessageKey; readonly detail: MessageKey; readonly on: boolean };

/** Rows on one subject; the first ones need no title. */
interface SettingsTopic {
  readonly title: MessageKey | null;
  readonly rows: readonly SettingsRow[];
}

/** The list of all settings, each with what it is set to, without those of features that aren't there. */
export function settingsTopics(facts: SettingsFacts, t: Translate): readonly SettingsTopic[] {
  const { config, usage } = facts;
  // Takes only the places that the set itself knows.
  const has = (place: Parameters<typeof ABSENT_PLACES.has>[0]) => !ABSENT_PLACES.has(place);
  // Gives false for an absent page. Its status is worked out before the call, so the summaries
  // also run for pages that are then left out.
  const page = (route: SettingsPageRoute, title: MessageKey, status?: string) =>
    has(route) && { page: route, title, status };
  // The messages have shorter names than the settings: 'mapSosButton' with 'sos', switched on,
  // gives 'settings.sos' and 'settings.sos.on'. The const assertion keeps these as exact keys,
  // where a plain string would not fit MessageKey.
  const toggle = (
    setting: ListedSwitch,
    words: 'sos' | 'world' | 'showCommands' | 'analytics' | 'crash',
    on: boolean,
  ) => ({ setting, title: `settings.${words}`, detail: `settings.${words}.${on ? 'on' : 'off'}`, on }) as const;

  // The order here is the order on screen. The radio has a topic to itself, apart from the display
  // and language rows, though neither topic has a title.
  const topics: readonly { readonly title: MessageKey | null; readonly rows: readonly (SettingsRow | false)[] }[] = [
    { title: null, rows: [{ action: 'radio', title: 'settings.radioRow', status: radioSummary(facts, t) }] },
    {
      title: null,
      rows: [
        page('/settings/display', 'settings.section.display', displaySummary(facts, t)),
        page('/settings/language', 'settings.language.row', languageSummary(facts, t)),
      ],
    },
    {
      title: 'settings.section.map',
      rows: [
        has('map') && toggle('mapSosButton', 'sos', config.mapSosButton),
        has('global-stations') && toggle('worldEnabled', 'world', config.worldEnabled),
        page('/settings/mapcache', 'settings.mapCache', mapCacheSummary(config, t)),
        page('/settings/offlinemaps', 'settings.offlineMaps', t('settings.offlineMaps.detail')),
      ],
    },
    {
      title: 'settings.section.messages',
      rows: [
        page('/settings/messages', 'settings.messagesRow', t(NUMBERINGS[config.messageIdMode])),
        page(
          '/settings/templates',
          'settings.templates',
          t('settings.templates.count', { count: config.messageTemplates.filter(visible).length }),
        ),
        page(
          '/settings/blocked',
          'settings.blocked',
          facts.blocked === 0 ? t('settings.blocked.none') : t('settings.blocked.count', { count: facts.blocked }),
        ),
      ],
    },
    {
      title: 'settings.section.services',
      rows: [
        has('services') && toggle('showServiceCommands', 'showCommands', config.showServiceCommands),
        page('/settings/ota', 'settings.section.ota', t('settings.otaRow.detail')),
        page('/settings/aprsthursday', 'settings.section.thursday', thursdaySummary(config, t)),
        page(
          '/settings/services',
          'settings.serviceDir',
          facts.userServices === 0
            ? t('settings.serviceDir.none')
            : t('settings.serviceDir.count', { count: facts.userServices }),
        ),
      ],
    },
    {
      title: 'settings.section.privacy',
      rows: [
        page('/settings/queries', 'settings.stationQueries', queriesSummary(facts, t)),
        usage.isCounted && toggle('analyticsConsent', 'analytics', usage.isAllowed),
        facts.hasBackEnd && toggle('crashReporting', 'crash', config.crashReporting),
      ],
    },
    {
      title: 'settings.section.data',
      rows: [
        page('/settings/backup', 'settings.backup', t('settings.backup.detail')),
        page('/settings/packetlog', 'settings.packetLog', t('settings.packetLog.detail')),
        page(
          '/settings/deviceids',
          'settings.deviceIds',
          facts.deviceIds === 0
            ? t('settings.deviceIds.none')
            : t('settings.deviceIds.count', { count: facts.deviceIds }),
        ),
      ],
    },
    {
      title: 'settings.section.app',
      rows: [
        page('/settings/account', 'settings.account', t('settings.account.detail')),
        facts.hasForum && { action: 'forum', title: 'forum.ask', status: t('forum.ask.detail') },
        facts.hasBackEnd && { action: 'support', title: 'settings.support', status: t('settings.support.detail') },
      ],
    },
  ];
  // The rows have to be filtered before the topics: a topic holding two times false still has a
  // length of 2, and only afterwards 0.
  return topics
    .map(({ title, rows }) => ({ title, rows: rows.filter((row) => row !== false) }))
    .filter(({ rows }) => rows.length > 0);
}

function radioSummary({ config, links }: SettingsFacts, t: Translate): string {
  // An emergency hides the connection and the beaconing, even if both would have something to
  // tell.
  if (config.emergencyActive) return t('more.radio.emergency');
  // No connection reads the same whether there are no links or several: 0 of 2 is "nothing
  // connected", 1 of 2 is "1 of 2 connected".
  const connected = links.connected === 0 ? t('more.radio.connectedNone') : t('more.radio.connectedSome', links);
  return `${connected} · ${t(config.beaconing ? 'more.radio.beaconingOn' : 'more.radio.beaconingOff')}`;
}

function displaySummary({ config, now }: SettingsFacts, t: Translate): string {
  const { appearance, clockFormat, units } = config;
  // Only 'system' needs another word, since its message is called 'auto'. A dark, 12-hour, metric
  // setup at 14:05 reads "Dark · 2:05 PM · Metric".
  return [
    t(`settings.appearance.${appearance === 'system' ? 'auto' : appearance}`),
    clockTime(now, clockFormat === '12h'),
    t(units === 'metric' ? 'settings.units.metricLabel' : 'settings.units.usLabel'),
  ].join(' · ');
}

function languageSummary({ config, onComputer }: SettingsFacts, t: Translate): string {
  // 'system' is no language and has no name to show, so it goes on to the language of the device.
  if (config.language !== 'system') return languageName(config.language);
  return t(followedLanguage(onComputer), { language: languageName(deviceLanguage()) });
}

/**
 * Shared with the language screen.
 */
export function followedLanguage(onComputer: boolean): MessageKey {
  return onComputer ? 'settings.language.systemDetail.computer' : 'settings.language.systemDetail';
}

function mapCacheSummary({ mapCacheMb }: AppConfig, t: Translate): string {
  // 0 means that nothing is kept, which "up to 0 MB" would say badly. Other sizes get their unit
  // from the label: 300 becomes 300 MB, 4000 becomes 4 GB.
  if (mapCacheMb === 0) return t('settings.mapCache.off');
  return t('settings.mapCache.on', { size: mapCacheLabel(mapCacheMb, t) });
}

/**
 * The satisfies clause makes a new numbering mode without a summary fail to compile. The table may
 * stand below settingsTopics, because it is read only when that is called.
 */
const NUMBERINGS = {
  'reply-ack': 'settings.messageIdSummary.replyAck',
  numbered: 'settings.messageIdSummary.numbered',
  none: 'settings.messageIdSummary.none',
} as const satisfies Record<AppConfig['messageIdMode'], MessageKey>;

function thursdaySummary({ netReminder, netReminderMinute, clockFormat }: AppConfig, t: Translate): string {
  if (!netReminder) return t('settings.thursdayRow.off');
  // The minute counts from midnight: 1140 is 19:00, or 7:00 PM on a 12-hour clock.
  return t('settings.thursdayRow.on', { time: formatMinute(netReminderMinute, clockFormat === '12h') });
}

function queriesSummary({ config, stationQueries }: SettingsFacts, t: Translate): string {
  const { answerPositionQueries: position, answerOtherQueries: others } = config;
  const count = stationQueries;
  const received = count === 0 ? t('settings.stationQueries.none') : t('settings.stationQueries.count', { count });
  // Covers the four combinations of the two switches: both on is 'all', one alone is 'position' or
  // 'others', neither is 'ignored'. With only the others on and 3 received it reads "All but
  // position · 3 received".
  const answered = position ? (others ? 'all' : 'position') : others ? 'others' : 'ignored';
  return t(`settings.stationQueries.${answered}`, { received });
}
