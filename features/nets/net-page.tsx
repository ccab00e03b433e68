/*
 * Shows one net, chosen by the slug in the route, and lets the station check in while a session is
 * on. The page's data come from one hook; the page itself remembers the last check-in sent,
 * whether the form was reopened, and whether a pull is under way. The time of a sent check-in goes
 * back into the data hook, and the progress of its delivery steers the look-ups of whether it was
 * counted. What is shown depends on the current time, so cards come and go as a session starts or
 * ends.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useState } from 'react';
import { KeyboardAvoidingView, RefreshControl, ScrollView, Text, View } from 'react-native';
import { HAS_BACK_END } from '../../foundation/build-settings';
import { minutesLeft } from '../../foundation/locale/format-time';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import { MINUTE_MS } from '../../foundation/time/durations';
import {
  appVersion,
  IconChevron,
  makeStyles,
  openExternal,
  radius,
  routeParam,
  Touchable,
  useClock,
  useNow,
  useShared,
  useTheme,
} from '../../ui';
import { ExternalLabel } from '../../ui/help/external-label';
import { CommandVisibilityToggle } from '../delivery/command-preview';
import { countedNow, isOfEarlierSession, roomGroup } from './check-ins/check-in';
import { CheckInCard } from './check-ins/check-in-card';
import { CheckInResult } from './check-ins/check-in-result';
import { CheckedInBadge } from './check-ins/checked-in-badge';
import { type SentCheckIn, useCheckInForm, useCheckInProgress, useCheckLookUps } from './check-ins/use-check-in';
import { NetNumbers, NetTrend } from './net-numbers';
import { NetRosterCard } from './net-roster';
import { netWhen, shownSession } from './net-schedule';
import { netStateLine } from './net-when-line';
import type { DirectoryNet } from './nets-directory';
import { NetsHeader } from './nets-header';
import { type NetsSitePlace, netsSiteUrl } from './nets-site';
import { NetReminder } from './reminders/net-reminder';
import { type NetPageData, useNetPage } from './use-net-page';

/** One net: its times, the way into it, and who is there. */
export function NetPage() {
  // Lower case makes links that differ only in capitals lead to the same net.
  const slug = routeParam(useLocalSearchParams().slug).toLowerCase();
  // The key makes React build a new page for another slug. Without it, the check-in sent to one
  // net and the reopened form would carry over to the next.
  return <Net key={slug} slug={slug} />;
}

function Net({ slug }: { readonly slug: string }) {
  const shared = useShared();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const now = useNow(true);
  const [lastSent, setLastSent] = useState<SentCheckIn | null>(null);
  // Set when the station wants to check in once more although it is already counted; it brings the
  // form back.
  const [again, setAgain] = useState(false);
  const [pulled, setPulled] = useState(false);
  // Takes the time of lastSent as it is, because whether that belongs to an earlier session can
  // only be judged with the net that this call returns. From there on, the page uses the filtered
  // value.
  const data = useNetPage(slug, lastSent?.at ?? null);
  const { net, loaded, check, roster, summary, trends, reload, lookUpCheck } = data;
  // The page may stay open from one session to the next.
  const sent = lastSent && net && isOfEarlierSession(lastSent.at, net, now) ? null : lastSent;
  // Once a check-in is sent, it replaces the one before, and a reopened form closes again if the
  // station is counted.
  const form = useCheckInForm(net, slug, (checkIn) => {
    setLastSent(checkIn);
    setAgain(false);
  });
  // Follows the filtered check-in, so one from an earlier session shows no progress in this one.
  const progress = useCheckInProgress(sent);
  useCheckLookUps(progress.delivery, check, lookUpCheck);

  // Has to stay below the hooks above, which must run in the same order whether or not the net is
  // there yet.
  if (!net) {
    // Tells three cases apart: the directory is there but lacks this slug, the directory could not
    // be had, or the build has no back end to ask. Until loading is done, the page shows the
    // loading text instead.
    const missing = data.directory ? 'nets.net.notFound' : HAS_BACK_END ? 'nets.unreachable' : 'nets.alone';
    return (
      <View style={shared.screen}>
        <NetsHeader title={t('nets.title')} />
        <Text style={styles.missing}>{t(loaded ? missing : 'nets.loading')}</Text>
      </View>
    );
  }

  // Reload and look-up run side by side. The flag is set only here, so loading for other reasons
  // does not show the spinner of a pull.
  async function pull() {
    setPulled(true);
    await Promise.all([reload(), lookUpCheck()]);
    setPulled(false);
  }

  const isOn = netWhen(net, now).kind === 'on';
  // Decides with again between form and button: the form shows if the station is not counted or
  // wants another go, and the offer to check in again only if it is counted and the form is
  // closed. The two never show together.
  const isCounted = countedNow(check, now);
  const { about } = shownSession(net, now);
  // Gives a function to call on a press, or null, which the card takes as a sign to leave out the
  // link.
  const openSite = (place: NetsSitePlace) => siteOpener(data, net, place);
  return (
    <View style={shared.screen}>
      <NetsHeader title={net.name}>{isOn && <CommandVisibilityToggle />}</NetsHeader>
      <KeyboardAvoidingView behavior="padding" style={shared.list}>
        <ScrollView
          style={shared.list}
          contentContainerStyle={shared.listContent}
          keyboardShouldPersistTaps="handled"
          refreshControl={<RefreshControl refreshing={pulled} onRefresh={pull} tintColor={colors.brand500} />}
        >
          <NetCard data={data} net={net} isCounted={isCounted} now={now} onOpenSite={openSite('net-view')} />
          {isOn && form && (!isCounted || again) && <CheckInCard net={net} form={form} progress={progress} />}
          <CheckInResult
            check={check}
            isOn={isOn}
            now={now}
            sent={sent}
            progress={progress}
            heardAt={roster?.lines.find(({ callsign }) => callsign === check?.callsign)?.at ?? null}
            onAgain={isOn && isCounted && !again && form ? () => setAgain(true) : null}
          />
          {summary && <NetNumbers summary={summary} about={about} />}
          {trends && <NetTrend points={trends.points} now={now} />}
          {roster && <NetRosterCard roster={roster} onOpenSite={openSite('net-roster')} />}
        </ScrollView>
      </KeyboardAvoidingView>
    </View>
  );
}

/** Null in a build that knows no site. */
function siteOpener({ directory }: NetPageData, { page }: DirectoryNet, place: NetsSitePlace): (() => void) | null {
  // The source comes from the directory, so it is null as long as there is no directory.
  const url = netsSiteUrl(directory?.source ?? null, page, place, appVersion());
  if (!url) return null;
  // The address is worked out during rendering, but the event is only recorded on a press, just
  // before the site opens.
  return () => {
    trackEvent('nets', 'site', place);
    void openExternal(url);
  };
}

interface NetCardProps {
  readonly data: NetPageData;
  readonly net: DirectoryNet;
  readonly isCounted: boolean;
  readonly now: number;
  readonly onOpenSite: (() => void) | null;
}

function NetCard({ data, net, isCounted, now, onOpenSite }: NetCardProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const router = useRouter();
  const { hour12 } = useClock();
  const when = netWhen(net, now);
  const isOn = when.kind === 'on';
  // The first door that leads to a room wins. A net without such a door gets null, which hides the
  // room button and gives the site link its longer label.
  const group = net.doors.map(roomGroup).find((room) => room !== null) ?? null;
  // Only a session that is on can show this. The value is in minutes and is turned into
  // milliseconds below, so 15 becomes 900,000.
  const adds = isOn ? (net.run?.addsMinutes ?? null) : null;
  const about = net.about ?? net.summary;
  const count = countLine(data, net, now);
  return (
    <View style={shared.block}>
      <View style={styles.top}>
        <View style={styles.state}>
          <View style={shared.inlineRow}>
            <View style={[styles.dot, isOn && styles.onDot]} />
            <Text style={[type.bodyStrong, styles.shrinks]}>{netStateLine(when, now, hour12, t)}</Text>
          </View>
          {count && <Text style={type.hero}>{t(count.key, { count: count.count })}</Text>}
        </View>
        {isCounted && <CheckedInBadge />}
      </View>
      <NetReminder net={net} />
      {adds !== null && (
        <Text style={type.secondary}>{t('nets.net.adds', { left: minutesLeft(adds * MINUTE_MS) })}</Text>
      )}
      {about && <Text style={type.body}>{about}</Text>}
      {net.runBy && <Text style={type.caption}>{t('nets.net.runBy', { name: net.runBy })}</Text>}
      <View style={styles.ways}>
        {group && (
          <Touchable
            role="link"
            onPress={() => router.push({ pathname: '/net/[group]', params: { group } })}
            style={[shared.smallButton, styles.room]}
          >
            <Text style={shared.smallButtonText}>{t('nets.net.room')}</Text>
            <IconChevron size={12} />
          </Touchable>
        )}
        {onOpenSite && (
          <Touchable role="link" hitSlop={8} onPress={onOpenSite}>
            <ExternalLabel text={t(group ? 'nets.net.siteShort' : 'nets.net.site')} />
          </Touchable>
        )}
      </View>
    </View>
  );
}

/** How many are there, or were there the last time. */
function countLine({ roster }: NetPageData, net: DirectoryNet, now: number) {
  const { about, earlier } = shownSession(net, now);
  // The roster comes first, as far as there is one with a count. Next comes the earlier session if
  // there is one, even when its own count is null; the net's count is used only without an earlier
  // session.
  const count = roster?.count ?? (earlier ? earlier.count : net.count);
  // A running session may say 0, but a past one with 0 gets no line at all.
  if (count === null || (about === 'last' && count <= 0)) return null;
  // The constant assertion keeps the key as one of two exact strings instead of any string, so the
  // translation can check it.
  return { key: about === 'on' ? 'nets.count' : 'nets.last', count } as const;
}

/**
 * The state column may shrink below the width of its text, so a long line wraps and leaves room
 * for the badge. The colour for a running session is listed after the plain dot where both are
 * used, and so replaces the grey.
 */
const useStyles = makeStyles(({ colors, stateColors, type }) => ({
  missing: { ...type.body, color: colors.neutral700, padding: 24, textAlign: 'center' },
  top: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  state: { flex: 1, minWidth: 0, gap: 4 },
  shrinks: { flexShrink: 1 },
  dot: { width: 9, height: 9, borderRadius: radius.pill, backgroundColor: colors.neutral400 },
  onDot: { backgroundColor: stateColors.delivered },
  ways: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: 18, rowGap: 10 },
  room: { flexDirection: 'row', gap: 6 },
}));
