/*
 * Lists the hosts on the air from whichever source is in use, the site or the bot. Rows arrive
 * with their chases already derived; each gets its distance, time left and age, and is then
 * filtered and sorted by the saved order. The source also decides what surrounds the list: the
 * caption, the card for an empty list and the way to refresh, which is a fetch for the site and a
 * CQ command for the bot. The order lives in the engine's config, so the chips and the list read
 * the same value, while the filter and the selection belong to the parent.
 */
import { useRouter } from 'expo-router';
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { detached } from '../../../foundation/detached';
import { minutesLeft, relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackSettingChanged } from '../../../foundation/reports/analytics';
import { MINUTE_MS } from '../../../foundation/time/durations';
import { InfoTip, onComputer, ProblemText } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { lastSent } from '../../services/sent-commands';
import type { OtaHostRow } from '../bot/host-list';
import type { HomeViewProps } from '../home-view';
import { OtaCard, OtaChip, OtaOutlineButton } from '../kit';
import { dayPart, type OtaReach, placeOf, reachBetween } from '../people/places';
import { liveMinutesLeft } from '../site/site-now';
import { OTA_SITE_POLL_MS } from '../site/site-service';
import { SourceCaption } from '../site/source-caption';
import { useDayPartWords, useOwnPlace, useReachWords } from '../texts/use-fill-values';
import { useOtaStyles } from '../use-ota-styles';
import type { OtaTab } from '../use-ota-tab';
import type { OtaChase } from './chase-state';
import { POSITION_WINDOW_MINUTES } from './chase-state';
import { OtaHostCard } from './host-card';
import { type HostFacts, OTA_LIST_SORTS, type OtaListSort, sortHosts } from './host-order';
import type { Hosts } from './use-hosts';

/**
 * The filter, the selected host and the opening of a row come with the home view's props, so the
 * list itself holds no state.
 */
interface OnAirListProps extends HomeViewProps {
  readonly hosts: Hosts;
}

/** How many names of places the list may ask for. */
const PLACES_NAMED = 12;

/** The hosts who are on the air, each with how far the user has got with them. */
export function OnAirList(props: OnAirListProps) {
  const { tab, hosts, onlyUnworked, selectedHost, openRow } = props;
  const ota = useOtaStyles();
  const t = useT();
  const router = useRouter();
  // May be shorter than the rows, so the two lengths are told apart below: no rows means nobody is
  // on the air, while rows with nothing listed means the filter hid them all.
  const listed = useListedHosts(tab, hosts, onlyUnworked);
  // The source in use can differ from the chosen one after a fallback, and a line then says so.
  // The chips stay while the filter is on, even with one row or none, or there would be no way to
  // turn it off.
  const { rows, source, chosen, chases } = hosts;
  const isFromSite = source === 'internet';
  return (
    <>
      <Source tab={tab} hosts={hosts} />
      {source !== chosen && (
        <Text style={ota.problem}>{t(isFromSite ? 'ota.chase.fellBack.internet' : 'ota.chase.fellBack.aprs')}</Text>
      )}
      {(rows.length > 1 || onlyUnworked) && <ListChips {...props} />}
      {rows.length === 0 && (isFromSite ? <NobodyFromSite tab={tab} /> : <NobodyFromBot tab={tab} hosts={hosts} />)}
      {rows.length > 0 && listed.length === 0 && (
        <OtaCard tone="quiet">
          <Text style={ota.body}>{t('ota.home.allWorked')}</Text>
        </OtaCard>
      )}
      {listed.map(({ row, minutes, reachWords, dayPartWords }, index) => {
        const { callsign } = row;
        // Undefined for a host who was not called, since idle chases are not kept in the map.
        const chase = chases.get(callsign);
        return (
          <OtaHostCard
            key={callsign}
            host={row}
            minutesLeft={minutes}
            reach={reachWords}
            dayPart={dayPartWords}
            chase={chase?.status}
            positionLeft={chase ? positionTimeLeft(chase, tab.now) : null}
            selected={callsign.toUpperCase() === selectedHost}
            placed={index < PLACES_NAMED}
            onOpen={() => openRow({ pathname: '/ota-host/[callsign]', params: { callsign } })}
            onStation={() => router.push(`/station/${encodeURIComponent(callsign)}`)}
          />
        );
      })}
      {rows.length > 0 &&
        (isFromSite ? <SiteRefresh tab={tab} /> : <CqRequest tab={tab} label="ota.chase.refreshCq" />)}
    </>
  );
}

/**
 * Carries both the facts that sorting needs and the words for the card, so the list can be sorted
 * without working anything out twice.
 */
interface ListedHost extends HostFacts {
  readonly row: OtaHostRow;
  /**
   * The same number as minutesLeft, under the name that the card's code reads.
   */
  readonly minutes: number | null;
  readonly reachWords: string | null;
  readonly dayPartWords: string | null;
}

/**
 * Turns rows into sorted, described entries. The rows keep their source's order until the last
 * step, and that order decides between hosts whose sort keys are equal.
 */
function useListedHosts({ site, now }: OtaTab, { rows, chases }: Hosts, onlyUnworked: boolean): readonly ListedHost[] {
  const t = useT();
  const own = useOwnPlace();
  const wordsForReach = useReachWords();
  const wordsForPart = useDayPartWords();
  const sort = useEngineValue(({ config }) => config.otaListSort);
  const { snapshot } = site;

  // Marks a distance as approximate unless the reach is exact. An unknown distance stays null and
  // is not wrapped in the phrase.
  function describe(reach: OtaReach | null): string | null {
    const distance = wordsForReach(reach);
    return distance === null || reach?.exact ? distance : t('ota.about', { distance });
  }

  // Drops only hosts already worked. One who was never called has no chase, so the status is
  // undefined and the row stays, as do calls that are still waiting or were refused.
  const listed = rows
    .filter(({ callsign }) => !onlyUnworked || chases.get(callsign)?.status !== 'worked')
    .map((row): ListedHost => {
      // Only some rows carry an op; without one, the grid, the time left and the start come from
      // the row itself.
      const { op, station, announcedAt } = row;
      // The op's grid goes before the row's, and what is known of the station is weighed along
      // with it.
      const place = placeOf(station, op?.grid ?? row.grid);
      const reach = reachBetween(own, place);
      // The minutes of an op in the snapshot were counted when it was fetched, so both that time
      // and the present one are needed to bring them up to date. Other rows already hold their own
      // figure.
      const minutes = op && snapshot ? liveMinutesLeft(op, snapshot.fetchedAt, now) : row.minutesLeft;
      return {
        row,
        minutes,
        km: reach?.km ?? null,
        minutesLeft: minutes,
        since: op?.startedAt ?? announcedAt,
        reachWords: describe(reach),
        dayPartWords: place && wordsForPart(dayPart(place.point.longitude, now)),
      };
    });
  // The entries are their own facts. Nearest first, distances of 12, unknown and 3 km come out as
  // 3, 12, unknown.
  return sortHosts(listed, (host) => host, sort);
}

/** How long the bot still takes the user's position, in words. */
function positionTimeLeft({ positionRequestedAt: at, positionWithinMinutes }: OtaChase, now: number): string | null {
  // Null means that no position was asked for, so there is no window to count down.
  if (at === null) return null;
  // The window runs from the request, with the bot's own limit when it named one. Asked at 12:00
  // with 10 minutes allowed, at 12:07 there are 3 minutes left; at 12:10 the rest is 0 and nothing
  // is shown.
  const left = at + (positionWithinMinutes ?? POSITION_WINDOW_MINUTES) * MINUTE_MS - now;
  return left > 0 ? minutesLeft(left) : null;
}

/** Where the list comes from and how old it is. */
function Source({ tab: { site }, hosts: { source, fromBot } }: Pick<OnAirListProps, 'tab' | 'hosts'>) {
  const t = useT();

  // For the site, the age is that of the snapshot, or a loading phrase until there is one. For the
  // bot, it is that of its last list, with the number of hosts it left unlisted added when that is
  // not zero.
  function text(): string {
    if (source === 'internet') {
      if (!site.snapshot) return t('ota.chase.internet.loading');
      return t('ota.chase.internet.updated', { age: relativeAgePhrase(site.snapshot.fetchedAt) });
    }
    const { updatedAt, unlisted } = fromBot;
    const age =
      updatedAt === null
        ? t('ota.chase.aprs.never')
        : t('ota.chase.aprs.updated', { age: relativeAgePhrase(updatedAt) });
    return unlisted ? `${age} · ${t('ota.chase.aprs.unlisted', { count: unlisted })}` : age;
  }

  // The poll interval is turned into minutes for the explanation. The text is shown only in builds
  // with a back end, where the site can be reached at all.
  const fromSite = t('ota.chase.source.internet', { minutes: OTA_SITE_POLL_MS / MINUTE_MS });
  return (
    <View style={{ flexDirection: 'row', alignItems: 'center', gap: 6 }}>
      <SourceCaption text={text()} />
      <InfoTip label={t('ota.chase.source.how')} placement="ota.chase.source" docs="quorvik#chasing">
        {HAS_BACK_END ? [t('ota.chase.source.bot'), fromSite].join('\n\n') : t('ota.chase.source.bot')}
      </InfoTip>
    </View>
  );
}

/**
 * The type check makes a new order without words an error, and the literal values keep the
 * translation keys checked.
 */
const SORT_WORDS = {
  nearest: 'ota.sort.nearest',
  ending: 'ota.sort.ending',
  newest: 'ota.sort.newest',
} as const satisfies Record<OtaListSort, string>;

function ListChips({ onlyUnworked, onOnlyUnworked }: OnAirListProps) {
  const ota = useOtaStyles();
  const t = useT();
  const sort = useEngineValue(({ config }) => config.otaListSort);
  const updateConfig = useEngineValue((engine) => engine.updateConfig);

  // Nothing is set locally: the chip changes once the config does, and the list is sorted again
  // from the same value. The write is not awaited, and the change is reported without waiting for
  // it.
  function sortBy(otaListSort: OtaListSort) {
    detached('ota.listSort', updateConfig({ otaListSort }));
    trackSettingChanged('ota_list_sort', otaListSort);
  }

  return (
    <View style={ota.chipRow}>
      <View role="radiogroup" style={ota.chipRow}>
        {OTA_LIST_SORTS.map((order) => (
          <OtaChip key={order} label={t(SORT_WORDS[order])} selected={order === sort} onPress={() => sortBy(order)} />
        ))}
      </View>
      <OtaChip
        kind="toggle"
        tone="brand"
        label={t('ota.sort.notWorked')}
        selected={onlyUnworked}
        onPress={() => onOnlyUnworked(!onlyUnworked)}
      />
    </View>
  );
}

interface EmptyCardProps {
  readonly title: string;
  readonly detail: string;
  readonly children: ReactNode;
}

function EmptyCard({ title, detail, children }: EmptyCardProps) {
  const ota = useOtaStyles();
  return (
    <OtaCard>
      <Text role="heading" aria-level={2} style={ota.title}>
        {title}
      </Text>
      <Text style={ota.meta}>{detail}</Text>
      {children}
    </OtaCard>
  );
}

/**
 * Used when the site is the source and gave no rows. That can mean an empty site, one that cannot
 * be reached, or a first fetch still under way, and the words must not mix these up.
 */
function NobodyFromSite({ tab }: { readonly tab: OtaTab }) {
  const t = useT();
  const { problem, snapshot } = tab.site;

  // The order of the checks matters. An unavailable site is named even if a snapshot exists;
  // otherwise a snapshot is enough to say that nobody is on the air, with its age. Only without
  // one does an unreachable site make the headline, and what remains is loading.
  function words(): readonly [title: string, detail: string] {
    if (problem === 'unavailable') {
      return [t('ota.chase.internet.unavailable'), t('ota.chase.internet.unavailable.detail')];
    }
    if (snapshot) {
      const age = relativeAgePhrase(snapshot.fetchedAt);
      return [t('ota.chase.noneOnAir'), t('ota.chase.internet.noneOnAir.detail', { age })];
    }
    return problem === 'unreachable'
      ? [
          t('ota.chase.internet.unreachable'),
          t(onComputer() ? 'ota.chase.internet.unreachable.detail.computer' : 'ota.chase.internet.unreachable.detail'),
        ]
      : [t('ota.chase.internet.loading'), t('ota.chase.internet.loading.detail')];
  }

  const [title, detail] = words();
  // With a snapshot and an unreachable site, the headline says that nobody is on the air, so this
  // extra line is what tells the reader that the news is old.
  return (
    <EmptyCard title={title} detail={detail}>
      {problem === 'unreachable' && <ShowsOld tab={tab} />}
      <RefreshButton tab={tab} />
    </EmptyCard>
  );
}

/**
 * Renders nothing without a snapshot, so callers need to check only the problem.
 */
function ShowsOld({ tab: { site } }: { readonly tab: OtaTab }) {
  const ota = useOtaStyles();
  const t = useT();
  if (!site.snapshot) return null;
  const age = relativeAgePhrase(site.snapshot.fetchedAt);
  return <Text style={ota.problem}>{t('ota.chase.internet.showingOld', { age })}</Text>;
}

/**
 * Disabled while a fetch runs, so repeated taps do not ask for another one.
 */
function RefreshButton({ tab: { site } }: { readonly tab: OtaTab }) {
  const t = useT();
  return (
    <OtaOutlineButton
      label={t(site.refreshing ? 'ota.chase.refreshing' : 'ota.chase.refreshInternet')}
      disabled={site.refreshing}
      onPress={site.refresh}
    />
  );
}

/**
 * Stands below a list that has rows. A stale snapshot and a problem in reaching the site are
 * separate facts, so both lines can appear together.
 */
function SiteRefresh({ tab }: { readonly tab: OtaTab }) {
  const ota = useOtaStyles();
  const t = useT();
  const { snapshot, problem } = tab.site;
  if (!snapshot) return null;
  return (
    <View>
      <RefreshButton tab={tab} />
      {snapshot.stale && <Text style={ota.problem}>{t('ota.chase.internet.stale')}</Text>}
      {problem === 'unreachable' && <ShowsOld tab={tab} />}
      {problem === 'unavailable' && <Text style={ota.problem}>{t('ota.chase.internet.unavailable.detail')}</Text>}
    </View>
  );
}

/**
 * Used when the bot is the source and named no hosts. Whatever the state, the card ends with the
 * button to ask, so a lost or odd answer never leaves the user stuck.
 */
function NobodyFromBot({ tab, hosts: { cqStatus } }: Pick<OnAirListProps, 'tab' | 'hosts'>) {
  const ota = useOtaStyles();
  const t = useT();
  // Matters only while waiting: once the last CQ has failed, no answer is to be expected, so the
  // card returns to the invitation to ask.
  const isGivenUp = lastSent(tab.bot.messages, 'CQ')?.state === 'failed';
  const toAsk = [t('ota.chase.askWhoIsOn'), t('ota.chase.askWhoIsOn.detail')] as const;

  // Picks the words from how the last CQ turned out. An answer that could not be read is also
  // quoted below the card's text, so the user can make sense of it.
  function words(): readonly [title: string, detail: string] {
    switch (cqStatus.kind) {
      case 'none-on-air':
        return [t('ota.chase.noneOnAir'), t('ota.chase.noneOnAir.detail', { age: relativeAgePhrase(cqStatus.at) })];
      case 'unrecognised':
        return [t('ota.chase.unrecognised'), t('ota.chase.unrecognised.detail')];
      case 'waiting':
        return isGivenUp ? toAsk : [t('ota.chase.asked'), t('ota.chase.asked.detail')];
      default:
        return toAsk;
    }
  }

  const [title, detail] = words();
  return (
    <EmptyCard title={title} detail={detail}>
      {cqStatus.kind === 'unrecognised' && (
        <View style={ota.said}>
          <Text style={ota.mono}>{cqStatus.text}</Text>
        </View>
      )}
      <CqRequest tab={tab} label="ota.chase.sendCq" />
    </EmptyCard>
  );
}

interface CqRequestProps {
  readonly tab: OtaTab;
  readonly label: 'ota.chase.sendCq' | 'ota.chase.refreshCq';
}

/** Asks the bot for the list. */
function CqRequest({ tab, label }: CqRequestProps) {
  const t = useT();
  const { manifest, messages, commands } = tab.bot;
  return (
    <View style={{ gap: 8 }}>
      <OtaOutlineButton label={t(label)} onPress={() => detached('ota.askWhoIsOn', commands.send('cq'))} />
      <CommandPreview addressee={manifest.callsign} text={commands.textOf('cq')} />
      <SendStatus message={lastSent(messages, 'CQ')} label="CQ" thread={messages} silenceHint={manifest.silenceHint} />
      <ProblemText text={commands.problem} />
    </View>
  );
}
