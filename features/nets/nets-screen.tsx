/*
 * Lists the nets, either as a screen of its own or as a pane beside a net's page; both entry
 * points render the same list and differ in its selection and in how a row opens. One hook
 * supplies the directory, the failure and the station's check-ins, and each render sorts the nets
 * anew and splits them into those that are on, those that come next and those without a schedule.
 * A single reading of the clock goes to the sorting, the check-ins and the rows, so that they
 * agree with each other. What has been read stays on screen under a failure notice.
 */
import { type Href, useGlobalSearchParams, usePathname } from 'expo-router';
import { type ReactNode, useState } from 'react';
import { RefreshControl, ScrollView, Text, View } from 'react-native';
import { HAS_BACK_END } from '../../foundation/build-settings';
import { relativeAgePhrase } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import {
  appVersion,
  ForumLink,
  Group,
  IconChevron,
  makeStyles,
  NothingSelected,
  openExternal,
  pushRow,
  radius,
  routeParam,
  SectionHeading,
  Touchable,
  useClock,
  useNow,
  useRowOpener,
  useScreenFocused,
  useShared,
  useSplitLayout,
  useTheme,
} from '../../ui';
import { ExternalLabel } from '../../ui/help/external-label';
import { CheckedInBadge } from './check-ins/checked-in-badge';
import { countedLast, lastMet, type ScheduledNet, sortNets } from './net-schedule';
import { netWhenLine } from './net-when-line';
import type { NetsFailure } from './nets-client';
import type { NetsDirectory } from './nets-directory';
import { NetsHeader } from './nets-header';
import { netsSiteUrl } from './nets-site';
import { type NetsListState, useNetsList } from './use-nets-list';

/** The nets that stations meet in: which are on, and when the others open. */
export function NetsScreen() {
  // Read before the layout is looked at: React needs the same hooks in the same order when a
  // window changes between split and single layout.
  const focused = useScreenFocused();
  return useSplitLayout() ? <NothingSelected section="nets" /> : <NetsList inSight={focused} />;
}

/** The same beside the page of a net. */
export function NetsListPane() {
  // The directory reader lower-cases slugs before it accepts them, so a link written with capitals
  // still finds its row.
  const slug = routeParam(useGlobalSearchParams().slug).toLowerCase();
  // A slug parameter counts only on a path below /nets/, so a parameter of the same name on
  // another route selects nothing. An empty one becomes null as well.
  const selectedSlug = (usePathname().startsWith('/nets/') && slug) || null;
  return <NetsList pane inSight selectedSlug={selectedSlug} openRow={useRowOpener('nets')} />;
}

/**
 * The defaults describe the screen of its own: no pane, nothing selected, rows pushed. inSight has
 * no default, so each caller has to decide it.
 */
interface NetsListProps {
  readonly pane?: boolean;
  readonly inSight: boolean;
  readonly selectedSlug?: string | null;
  readonly openRow?: (href: Href) => void;
}

function NetsList({ pane = false, inSight, selectedSlug = null, openRow = pushRow }: NetsListProps) {
  const styles = useStyles();
  const shared = useShared();
  const { colors } = useTheme();
  const t = useT();
  const now = useNow(true);
  // In a build without a back-end the first argument is false even while the list is in sight.
  const state = useNetsList(inSight && HAS_BACK_END, selectedSlug);
  const [pulled, setPulled] = useState(false);
  const { directory, failure, loaded, checkIns } = state;

  // Whether the station's check-in to this net still holds. With an end of 1000 it holds at 999
  // and no longer at 1000.
  const isCounted = (slug: string) => {
    // The map gives undefined for no check-in and null for one without an end. A plain truth test
    // would mix them up and drop the open-ended ones.
    const until = checkIns.get(slug);
    return until !== undefined && (until === null || until > now);
  };
  // Until a directory has arrived this is an empty list, so the sections below stay hidden without
  // checks of their own.
  const nets = sortNets(directory?.nets ?? [], now);
  // Just the nets that are on are reordered by check-in; the other two sections keep the order
  // that sortNets gave them.
  const on = countedLast(
    nets.filter(({ when }) => when.kind === 'on'),
    isCounted,
  );
  // The event carries no slug, so the statistics tell that a net was opened but not which one.
  const open = ({ net: { slug } }: ScheduledNet) => {
    trackEvent('nets', 'open');
    openRow(`/nets/${encodeURIComponent(slug)}`);
  };
  // Gives a plain array, because Section decides by its length whether to show a heading. Wrapped
  // in a fragment it would no longer have one.
  const rows = (kind: 'next' | 'unscheduled') =>
    nets
      .filter(({ when }) => when.kind === kind)
      .map((row) => (
        <Row
          key={row.net.slug}
          row={row}
          now={now}
          selected={row.net.slug === selectedSlug}
          onPress={() => open(row)}
        />
      ));

  // The spinner follows this flag and not the hook's own loading, so it turns for a pull by hand
  // and not for a refresh in the background.
  async function pull() {
    setPulled(true);
    await state.refreshAll();
    setPulled(false);
  }

  // A zero leaves false here, which is filtered out before joining, so no separator is left over.
  // With 2 of 9 nets on, both parts show, and the 9 includes those 2; before anything is read the
  // subtitle is empty.
  const counts = [
    on.length > 0 && t('nets.summary.on', { count: on.length }),
    nets.length > 0 && t('nets.summary', { count: nets.length }),
  ];
  // Loading and failure exclude each other. The note about an empty list waits for loaded, since a
  // directory without nets is no proof before that, and the link for listing a net goes away when
  // the failure is 'off'.
  return (
    <View style={shared.screen}>
      <NetsHeader title={t('nets.title')} subtitle={counts.filter(Boolean).join(' · ')} pane={pane} />
      <ScrollView
        style={shared.list}
        contentContainerStyle={shared.listContent}
        refreshControl={<RefreshControl refreshing={pulled} onRefresh={pull} tintColor={colors.brand500} />}
      >
        {failure && <Failure state={state} failure={failure} now={now} />}
        {!directory && !failure && <Text style={styles.note}>{t(HAS_BACK_END ? 'nets.loading' : 'nets.alone')}</Text>}
        {directory && nets.length === 0 && loaded && !failure && <Text style={styles.note}>{t('nets.empty')}</Text>}
        {on.length > 0 && <SectionHeading label={t('nets.section.on')} />}
        {on.map((row) => (
          <OpenNet
            key={row.net.slug}
            row={row}
            now={now}
            isCounted={isCounted(row.net.slug)}
            selected={row.net.slug === selectedSlug}
            onPress={() => open(row)}
          />
        ))}
        <Section label={t('nets.section.next')}>{rows('next')}</Section>
        <Section label={t('nets.section.other')}>{rows('unscheduled')}</Section>
        {failure !== 'off' && <StartOne directory={directory} />}
        <ForumLink place="nets" center />
      </ScrollView>
    </View>
  );
}

interface FailureProps {
  readonly state: NetsListState;
  readonly failure: NetsFailure;
  readonly now: number;
}

/**
 * Stands above the rows and doesn't replace them: if a directory is at hand, the text adds how old
 * it is.
 */
function Failure({ state: { directory, refresh }, failure, now }: FailureProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  // Two failures have words of their own; the others share one text, so a further kind of failure
  // needs no new translation to be shown.
  const words = failure === 'off' || failure === 'unavailable' ? failure : 'unreachable';
  return (
    <View style={shared.block}>
      <Text role="status" style={type.body}>
        {t(`nets.${words}`)}
        {directory && ` ${t('nets.cachedFrom', { age: relativeAgePhrase(directory.fetchedAt, now) })}`}
      </Text>
      <Touchable role="button" onPress={refresh} style={[shared.smallButton, { alignSelf: 'flex-start' }]}>
        <Text style={shared.smallButtonText}>{t('nets.retry')}</Text>
      </Touchable>
    </View>
  );
}

interface RowProps {
  readonly row: ScheduledNet;
  readonly now: number;
  readonly selected: boolean;
  readonly onPress: () => void;
}

/** A net that one can check in to. */
function OpenNet({
  row: { net, when },
  now,
  isCounted,
  selected,
  onPress,
}: RowProps & { readonly isCounted: boolean }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { hour12 } = useClock();
  // A count of 0 is shown, as only null means that the number isn't known.
  return (
    <Touchable
      role="button"
      aria-current={selected ? 'page' : undefined}
      wash
      scaleTo={0.99}
      onPress={onPress}
      style={[shared.block, styles.openNet, selected && styles.selected]}
    >
      <View style={styles.texts}>
        <View style={styles.name}>
          <View style={styles.dot} />
          <Text numberOfLines={1} style={styles.openName}>
            {net.name}
          </Text>
        </View>
        {net.count !== null && <Text style={type.bodyStrong}>{t('nets.count', { count: net.count })}</Text>}
        <Text style={type.secondary}>{netWhenLine(when, now, hour12, t)}</Text>
        {net.summary && (
          <Text numberOfLines={2} style={type.secondary}>
            {net.summary}
          </Text>
        )}
      </View>
      {isCounted && <CheckedInBadge />}
      <IconChevron />
    </Touchable>
  );
}

function Section({ label, children }: { readonly label: string; readonly children: readonly ReactNode[] }) {
  // Has to come before the early return: a section that fills up later would otherwise change the
  // number of hooks between renders.
  const styles = useStyles();
  if (children.length === 0) return null;
  return (
    <>
      <SectionHeading label={label} />
      <Group style={styles.group} inset={16}>
        {children}
      </Group>
    </>
  );
}

function Row({ row: { net, when }, now, selected, onPress }: RowProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { hour12 } = useClock();
  const last = lastMet(net, now);
  // Only a net with a next session tells when it meets; the last count is added if there is one.
  // With neither, the line is left out rather than drawn empty.
  const line = [
    when.kind === 'next' && netWhenLine(when, now, hour12, t),
    last && t('nets.last', { count: last.count }),
  ].filter(Boolean);
  return (
    <Touchable
      role="button"
      aria-current={selected ? 'page' : undefined}
      wash
      scaleTo={1}
      onPress={onPress}
      style={[styles.row, selected && styles.selected]}
    >
      <View style={styles.texts}>
        <Text numberOfLines={1} style={type.bodyStrong}>
          {net.name}
        </Text>
        {line.length > 0 && <Text style={type.secondary}>{line.join(' · ')}</Text>}
        {net.summary && (
          <Text numberOfLines={2} style={type.caption}>
            {net.summary}
          </Text>
        )}
      </View>
      <IconChevron />
    </Touchable>
  );
}

/** Whoever runs a net can have it listed. */
function StartOne({ directory }: { readonly directory: NetsDirectory | null }) {
  const styles = useStyles();
  const t = useT();
  // Without a directory, or with one that names no source, the build's own site is used. If that
  // is unknown too there is no address, and the link is not drawn.
  const url = netsSiteUrl(directory?.source ?? null, '/', 'nets-list', appVersion());
  if (!url) return null;
  // The event names the same place as the address does, so both statistics can be compared.
  const open = () => {
    trackEvent('nets', 'site', 'nets-list');
    void openExternal(url);
  };
  return (
    <Touchable role="link" hitSlop={8} onPress={open} style={styles.start}>
      <ExternalLabel text={t('nets.start')} />
    </Touchable>
  );
}

/**
 * The group has no horizontal padding because each row brings its own 16, which lets the tint of a
 * selected row reach both edges. The zero minWidth lets long texts shrink and be cut instead of
 * pushing the chevron out.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  note: { ...type.body, color: colors.neutral700, paddingHorizontal: 20, paddingVertical: 16 },
  openNet: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  selected: { backgroundColor: colors.brand100 },
  texts: { flex: 1, minWidth: 0, gap: 3 },
  name: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  dot: { width: 9, height: 9, borderRadius: radius.pill, backgroundColor: stateColors.delivered },
  openName: { ...type.navTitle, flexShrink: 1 },
  group: { marginHorizontal: 14, marginBottom: 6, paddingHorizontal: 0 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, paddingHorizontal: 16, paddingVertical: 12 },
  start: { alignSelf: 'center', marginTop: 18, marginBottom: 10 },
}));
