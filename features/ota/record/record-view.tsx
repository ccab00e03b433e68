/*
 * Shows the user's record from two sources that can each be missing: the profile page of the site
 * and the points log. The hook reports a state, and the loaded state is laid out as blocks, where
 * the totals draw on both sources and each other block appears only if its own source is there.
 * Blocks with nothing to tell draw nothing at all, heading included. Addresses for pressing go
 * through safeLink, where null means that no link is offered, and are opened by one helper.
 */
import { Fragment, useMemo } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { ON_THE_AIR_SITE } from '../../../foundation/build-settings';
import { dateShort, relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackEvent } from '../../../foundation/reports/analytics';
import { timeOfDay } from '../../../foundation/time/timing';
import { dayStart, localDay } from '../../../storage/statistics/local-days';
import { fonts, makeStyles, openExternal, radius, Touchable } from '../../../ui';
import { withReferral } from '../../support/external-lookups';
import { baseOf } from '../bot/calls';
import { OtaCard, OtaDivider, OtaOutlineButton, OtaSectionLabel, OtaStat } from '../kit';
import { placeOf, reachBetween } from '../people/places';
import type { OtaPointsLog, OtaProfile, OtaRecentQso } from '../site/site-pages';
import { useOwnPlace, useReachWords } from '../texts/use-fill-values';
import { useOtaStyles } from '../use-ota-styles';
import { PointsChart } from './points-chart';
import {
  firstsThisMonth,
  hasFirsts,
  monthOf,
  type OtaRecordTotal,
  recentQsos,
  recordTotals,
  safeLink,
  standingRows,
  thousands,
} from './records';
import { useOtaRecord } from './use-ota-record';

interface OtaRecordProps {
  readonly ownCall: string;
  readonly internetAllowed: boolean;
  readonly focused: boolean;
}

/** Where the user stands in the programme. */
export function OtaRecord({ ownCall, internetAllowed, focused }: OtaRecordProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Called before the early return below, as hooks must be. The flag is true only while the page
  // is focused and the internet is allowed.
  const [record, reload] = useOtaRecord(ownCall, focused && internetAllowed);
  const note = (text: string) => (
    <OtaCard tone="quiet">
      <Text style={ota.body}>{text}</Text>
    </OtaCard>
  );
  // Comes before the switch, so this note wins whatever state the record is in.
  if (!internetAllowed) return note(t('otaRecord.offline'));
  switch (record.kind) {
    case 'none':
      return note(t('otaRecord.none'));
    case 'loading':
      return <Text style={ota.meta}>{t('otaRecord.loading')}</Text>;
    case 'failed':
      return (
        <OtaCard>
          <Text style={ota.body}>{t('otaRecord.failed')}</Text>
          <OtaOutlineButton label={t('otaRecord.refresh')} onPress={reload} />
        </OtaCard>
      );
    case 'ok': {
      const { page, log } = record;
      // The outer `page` is the fetched result with its time; the profile is the `page` inside it.
      const profile = page?.page ?? null;
      // The footer's age is that of the profile page, so it is left out when only the log is
      // there.
      return (
        <View style={styles.blocks}>
          <Totals totals={recordTotals(profile, log)} />
          {profile && <Standing profile={profile} />}
          {log && <PointsChart log={log} />}
          {profile && <Recent profile={profile} ownCall={ownCall} />}
          {log && <Firsts log={log} />}
          {page && <Text style={ota.meta}>{t('otaRecord.footer', { age: relativeAgePhrase(page.fetchedAt) })}</Text>}
        </View>
      );
    }
  }
}

/**
 * `key` is both the React key and the ending of the translation key, so each kind of total needs
 * its own text.
 */
function Totals({ totals }: { readonly totals: readonly OtaRecordTotal[] }) {
  const styles = useStyles();
  const t = useT();
  return (
    <View style={styles.totals}>
      {totals.map(({ key, value }) => (
        <View key={key} style={styles.total}>
          <OtaCard>
            <OtaStat size="large" value={thousands(value)} label={t(`otaRecord.stat.${key}`)} />
          </OtaCard>
        </View>
      ))}
    </View>
  );
}

/**
 * Column order of the table. Each name is also a field of the rows and the ending of a translation
 * key.
 */
const RANKS = ['month', 'year', 'allTime'] as const;

function Standing({ profile: { scoreboard } }: { readonly profile: OtaProfile }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  if (scoreboard.length === 0) return null;
  // The header is hidden from screen readers because each row is read as one image whose label
  // carries the row's own values. Two properties do the hiding, as importantForAccessibility acts
  // on Android only.
  return (
    <>
      <OtaSectionLabel text={t('otaRecord.standing.title')} />
      <OtaCard style={styles.table}>
        <View aria-hidden importantForAccessibility="no-hide-descendants" style={styles.ranks}>
          <Text numberOfLines={1} style={[ota.statLabel, styles.board]}>
            {t('otaRecord.standing.board')}
          </Text>
          {RANKS.map((span) => (
            <Text key={span} numberOfLines={1} style={[ota.statLabel, styles.rank]}>
              {t(`otaRecord.standing.${span}`)}
            </Text>
          ))}
        </View>
        {standingRows(scoreboard).map(({ key, ...row }) => (
          <View
            key={key}
            accessible
            role="img"
            aria-label={t('otaRecord.standing.row', row)}
            style={[styles.ranks, styles.ruled]}
          >
            <Text numberOfLines={2} style={[ota.body, styles.board]}>
              {row.measure}
            </Text>
            {RANKS.map((span) => (
              <Text key={span} style={[styles.rank, styles.figure, span === 'month' && styles.newest]}>
                {row[span]}
              </Text>
            ))}
          </View>
        ))}
      </OtaCard>
    </>
  );
}

interface RecentProps {
  readonly profile: OtaProfile;
  readonly ownCall: string;
}

function Recent({ profile, ownCall }: RecentProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const qsos = recentQsos(profile.recentQsos);
  const own = baseOf(ownCall);
  // The profile's own address comes first. If safeLink gives null for it, one is built from the
  // base of the user's call; with an empty base there is no link, and "see all" is left out.
  const link = safeLink(profile.url) ?? (own === '' ? null : safeLink(`${ON_THE_AIR_SITE}/${own}`));
  if (qsos.length === 0) return null;
  const seeAll = link !== null && (
    <Touchable
      role="link"
      accessibilityHint={t('otaRecord.recent.seeAllHint')}
      style={styles.seeAll}
      onPress={() => openLink('record-page', link)}
    >
      <Text style={ota.link}>{t('otaRecord.recent.seeAll')}</Text>
    </Touchable>
  );
  return (
    <>
      <OtaSectionLabel text={t('otaRecord.recent.title')} right={seeAll} />
      <ScrollView horizontal showsHorizontalScrollIndicator={false} contentContainerStyle={styles.qsos}>
        {qsos.map((qso, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the site's list has no ids, and is replaced as a whole
          <QsoCard key={index} qso={qso} place={index} />
        ))}
      </ScrollView>
    </>
  );
}

/**
 * Reports only the fixed name, not the address. Opening is not waited for.
 */
function openLink(name: string, link: string): void {
  trackEvent('ota', 'link', name);
  void openExternal(withReferral(link));
}

function QsoCard({ qso, place }: { readonly qso: OtaRecentQso; readonly place: number }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const own = useOwnPlace();
  const reachWords = useReachWords();
  const { callsign, role, at, grid, points } = qso;
  const side = t(role === 'host' ? 'otaRecord.recent.hosted' : 'otaRecord.recent.chased');
  // filter(Boolean) drops what is missing before joining, so a QSO without a time shows its side
  // alone, with no dangling dot.
  const when = [side, at !== null && dateShort(at)].filter(Boolean).join(' · ');
  // The other place is worked out from the grid alone and compared with the user's own.
  const reach = reachWords(reachBetween(own, placeOf(null, grid)));
  // Points are tested against null, so that 0 points still show. If reach and points are both
  // missing, the result is empty and its line is not drawn.
  const result = [reach, points !== null && t('otaRecord.recent.points', { points })].filter(Boolean).join(' · ');
  // The same facts for screen readers, joined by commas and with a separate wording for the
  // points. This label replaces the texts in both forms of the card.
  const name = [callsign, when, reach, points !== null && t('otaRecord.recent.pointsA11y', { count: points })];
  const label = name.filter(Boolean).join(', ');
  // Tints go round by position: cards 0, 1, 2 and 3 get plain, brand, green and plain again. The
  // remainder is always a valid index, hence the non-null assertion.
  const style = [styles.qso, styles[QSO_TINTS[place % QSO_TINTS.length]!]];
  const texts = (
    <>
      <Text numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.8} style={ota.callsignSmall}>
        {callsign}
      </Text>
      <Text numberOfLines={1} style={ota.meta}>
        {when}
      </Text>
      {result !== '' && (
        <Text numberOfLines={1} style={ota.meta}>
          {result}
        </Text>
      )}
    </>
  );
  const link = safeLink(qso.opUrl);
  // A card without a link is a plain image, so that nothing is announced as pressable that leads
  // nowhere. The contents are shared by both forms.
  if (link === null) {
    return (
      <View accessible role="img" aria-label={label} style={style}>
        {texts}
      </View>
    );
  }
  return (
    <Touchable
      role="link"
      aria-label={label}
      accessibilityHint={t('otaRecord.recent.opensOp')}
      style={style}
      onPress={() => openLink('record-qso', link)}
    >
      {texts}
    </Touchable>
  );
}

const QSO_TINTS = ['tintPlain', 'tintBrand', 'tintGreen'] as const;

interface First {
  readonly key: string;
  readonly title: string;
  readonly detail: string | null;
  /**
   * The all-time number at the right of the row, or null to leave it out.
   */
  readonly total: number | null;
}

/** What was new this month. */
function Firsts({ log }: { readonly log: OtaPointsLog }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const firsts = useFirsts(log);
  // The hook has run by now, so returning here keeps the order of hooks.
  if (firsts.length === 0) return null;
  return (
    <>
      <OtaSectionLabel text={t('otaRecord.firsts.title')} />
      <View style={ota.cardFlush}>
        {firsts.map(({ key, title, detail, total }, index) => (
          <Fragment key={key}>
            {index > 0 && <OtaDivider />}
            <View accessible style={ota.row}>
              <View style={styles.first}>
                <Text style={ota.title}>{title}</Text>
                {detail !== null && <Text style={ota.meta}>{detail}</Text>}
              </View>
              {total !== null && (
                <Text style={styles.allTime}>{t('otaRecord.firsts.total', { count: thousands(total) })}</Text>
              )}
            </View>
          </Fragment>
        ))}
      </View>
    </>
  );
}

/**
 * Builds the rows for the current local month in a fixed order: countries, stations, best op. A
 * kind with nothing new is left out, and the result is empty when the month has no firsts at all.
 */
function useFirsts(log: OtaPointsLog): readonly First[] {
  const t = useT();
  const month = monthOf(localDay(timeOfDay()));
  // `month` holds year and month as text, so adding "-01" names its first day, and the start of
  // that day is passed as the month's start. The memo is redone when the log or the month changes.
  const firsts = useMemo(() => firstsThisMonth(log, month, dayStart(`${month}-01`), localDay), [log, month]);
  if (!firsts || !hasFirsts(firsts)) return [];
  const { newCountries, countryNames, moreCountries, newStations, bestOp } = firsts;
  const names = countryNames.join(', ');
  // Entries with a zero count, or without a best op, become false and are filtered out at the end.
  // For countries, names "A, B" with 2 more use the longer text, with 0 more the names stand
  // alone, and without names the detail is null. Totals depend on log.allTime, which may be null.
  const found: (First | false)[] = [
    newCountries > 0 && {
      key: 'countries',
      title: t('otaRecord.firsts.countries', { count: newCountries }),
      detail:
        names !== '' && moreCountries > 0
          ? t('otaRecord.firsts.countriesMore', { names, count: moreCountries })
          : names || null,
      total: log.allTime?.countries ?? null,
    },
    newStations > 0 && {
      key: 'stations',
      title: t('otaRecord.firsts.stations', { count: newStations }),
      detail: null,
      total: log.allTime?.stations ?? null,
    },
    bestOp !== null && {
      key: 'bestOp',
      title: t('otaRecord.firsts.bestOp', {
        qsos: t('otaRecord.firsts.qsos', { count: bestOp.qsos }),
        points: t('otaRecord.firsts.points', { count: bestOp.points }),
      }),
      detail: dateShort(bestOp.at),
      total: null,
    },
  ];
  return found.filter((first) => first !== false);
}

/**
 * The margin of -5 on `totals` cancels the outer padding of its cells: cards line up with the
 * blocks around them and stand 10 apart, three to a row. The table's header and rows share
 * `ranks`, `board` and `rank`, which keeps the columns aligned, so a width changed there moves
 * both together.
 */
const useStyles = makeStyles(({ colors }) => ({
  blocks: { gap: 12 },
  totals: { flexDirection: 'row', flexWrap: 'wrap', margin: -5 },
  total: { width: '33.33%', padding: 5 },

  table: { gap: 0 },
  ranks: { flexDirection: 'row', alignItems: 'center', gap: 8, paddingVertical: 8 },
  ruled: { borderTopWidth: 1, borderTopColor: colors.divider },
  board: { flex: 1.7 },
  rank: { flex: 1, textAlign: 'right' },
  figure: { fontFamily: fonts.mono, fontSize: 13, color: colors.text },
  newest: { fontFamily: fonts.monoSemi },

  seeAll: { minHeight: 44, justifyContent: 'center' },
  qsos: { gap: 10, paddingBottom: 2 },
  qso: { width: 150, minHeight: 86, gap: 3, padding: 12, borderRadius: radius.card },
  tintPlain: { backgroundColor: colors.surfaceRaised },
  tintBrand: { backgroundColor: colors.brand100 },
  tintGreen: { backgroundColor: colors.fieldAddressee },

  first: { flex: 1, minWidth: 0, gap: 1 },
  allTime: { fontFamily: fonts.monoSemi, fontSize: 14, color: colors.neutral700 },
}));
