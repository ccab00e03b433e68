/*
 * Lists ops as pressable rows under a set of filter chips. The ops come from the caller or,
 * failing that, from the hook, and both ways end in the same body. The chosen filter is the one
 * piece of state: on each render it picks the ops, which are then split into those with new
 * activity and the earlier ones. A row turns either kind of op into the same few values, so that
 * its layout is written once, and pressing it passes the op's key to the route through openRow.
 */
import type { Href } from 'expo-router';
import { useState } from 'react';
import { Text, View } from 'react-native';
import { dateShort } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { FixedText, IconChevron, makeStyles, onComputer, pushRow, Touchable, useClock } from '../../../ui';
import { describeOtaOp, type OtaHistoryOp, type OtaHostedOp } from '../bot/history';
import { OtaCard, OtaChip, OtaSectionLabel, OtaStat } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import { OpRole } from './op-role';
import { type OtaOpsData, useOtaOps } from './use-ota-ops';

/**
 * The order here is the order of the chips. The values are also the endings of the translation
 * keys, and 'hosted' and 'chased' are compared with op.role, so a renamed value has to change in
 * those places too.
 */
const FILTERS = ['all', 'hosted', 'chased', 'archived'] as const;
type OpsFilter = (typeof FILTERS)[number];

/**
 * Highest number a row's pill spells out: 99 unread shows 99, 100 shows "99+".
 */
const MOST_UNREAD = 99;

interface OtaOpsListProps {
  readonly openRow?: (href: Href) => void;
  /** The op that stands open beside the list. */
  readonly selectedKey?: string | null;
  /** It is part of another page, which has margins of its own. */
  readonly embedded?: boolean;
  /** For a page that has read the ops already. */
  readonly data?: OtaOpsData;
}

/** The ops that the user has hosted and chased. */
export function OtaOpsList({ data, ...list }: OtaOpsListProps) {
  // Two components instead of a conditional hook: useOtaOps runs only where no data was given.
  // They are different component types to React, so a caller that begins without data and passes
  // it later remounts the body and loses the chosen filter.
  return data ? <OpsBody {...list} data={data} /> : <OwnOps {...list} />;
}

function OwnOps(list: Omit<OtaOpsListProps, 'data'>) {
  return <OpsBody {...list} data={useOtaOps()} />;
}

function OpsBody({
  data,
  openRow = pushRow,
  selectedKey = null,
  embedded = false,
}: OtaOpsListProps & { readonly data: OtaOpsData }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const [filter, setFilter] = useState<OpsFilter>('all');
  const { ops, archivedCount } = data;
  const shown = opsShown(data, filter);
  // Under the archived filter nothing counts as new, so those ops stay in one list without
  // headings. Their rows still show the unread pill.
  const isNew = ({ unread }: OtaHistoryOp) => filter !== 'archived' && unread > 0;
  const fresh = shown.filter(isNew);
  // The exact complement of the line above, so each shown op lands in one group and both keep the
  // order of opsShown.
  const earlier = shown.filter((op) => !isNew(op));
  const rows = (some: readonly OtaHistoryOp[]) =>
    some.map((op) => (
      <OpRow
        key={op.key}
        op={op}
        isSelected={op.key === selectedKey}
        onPress={() => openRow({ pathname: '/ota-ops/[key]', params: { key: op.key } })}
      />
    ));
  // Headings depend on the groups: with nothing new there are none, and "earlier" needs both
  // groups to be filled. The footer hangs on all ops, not on the filtered ones, so it stays when a
  // filter comes up empty.
  return (
    <View style={embedded ? styles.list : ota.page}>
      <View role="radiogroup" aria-label={t('ops.title')} style={ota.chipRow}>
        {FILTERS.map((value) => (
          <OtaChip
            key={value}
            label={t(`ops.filter.${value}`) + (value === 'archived' && archivedCount > 0 ? ` ${archivedCount}` : '')}
            selected={value === filter}
            onPress={() => setFilter(value)}
          />
        ))}
      </View>
      {shown.length === 0 && <NoOps any={ops.length > 0} filter={filter} />}
      {fresh.length > 0 && <OtaSectionLabel text={t('ops.newActivity')} />}
      {rows(fresh)}
      {fresh.length > 0 && earlier.length > 0 && <OtaSectionLabel text={t('ops.earlier')} />}
      {rows(earlier)}
      {ops.length > 0 && <Text style={ota.meta}>{t(onComputer() ? 'ops.footer.computer' : 'ops.footer')}</Text>}
    </View>
  );
}

/**
 * Archived ops are looked up in the full list by key, while the other filters start from
 * `current`. An op missing from `current` therefore can't appear under 'all', 'hosted' or
 * 'chased'.
 */
function opsShown({ ops, current, archivedKeys }: OtaOpsData, filter: OpsFilter): readonly OtaHistoryOp[] {
  if (filter === 'archived') return ops.filter(({ key }) => archivedKeys.includes(key));
  return filter === 'all' ? current : current.filter(({ role }) => role === filter);
}

/**
 * `any` tells an empty filter from an empty history. Without any ops the general text appears
 * whichever chip is selected; with some, the text names the filter and the hint depends on whether
 * it is the archived one.
 */
function NoOps({ any, filter }: { readonly any: boolean; readonly filter: OpsFilter }) {
  const ota = useOtaStyles();
  const t = useT();
  const hint = filter === 'archived' ? t('ops.empty.archived') : t('ops.empty.switchFilter');
  return (
    <OtaCard tone="quiet">
      <Text style={ota.title}>
        {any ? t('ops.empty.filtered', { filter: t(`ops.filter.${filter}`) }) : t('ops.empty')}
      </Text>
      <Text style={ota.meta}>{any ? hint : t('ops.empty.detail')}</Text>
    </OtaCard>
  );
}

interface OpRowProps {
  readonly op: OtaHistoryOp;
  readonly isSelected: boolean;
  readonly onPress: () => void;
}

function OpRow({ op, isSelected, onPress }: OpRowProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  // TypeScript narrows op through this constant, since op is never reassigned, so the choices
  // below may read fields that only one role has.
  const hosted = op.role === 'hosted';
  // May be null, in which case the row shows the "unconfirmed" words in the title style instead of
  // the callsign style.
  const callsign = hosted ? op.station : op.host;
  const place = hosted ? op.from : op.grid;
  const said = hosted ? op.comment : op.message;
  // Only sets the colour of the result line: live or ended for a hosted op, worked for a chased
  // one.
  const wentWell = hosted ? op.status === 'live' || op.status === 'ended' : op.outcome === 'worked';
  return (
    <Touchable
      role="link"
      aria-current={isSelected ? 'page' : undefined}
      scaleTo={1}
      style={({ pressed }) => [ota.card, styles.row, isSelected && ota.cardSelected, pressed && ota.outlinePressed]}
      onPress={onPress}
    >
      <View style={styles.line}>
        <OpRole role={op.role} />
        <Text style={[ota.meta, styles.when]}>
          {dateShort(op.startedAt)} · {clock(op.startedAt)}
        </Text>
      </View>
      <View style={styles.line}>
        <View style={styles.texts}>
          <View style={styles.who}>
            <Text numberOfLines={1} style={callsign === null ? ota.title : ota.callsign}>
              {callsign ?? t('ops.row.unconfirmed')}
            </Text>
            {place !== null && (
              <Text numberOfLines={1} style={[ota.mono, styles.place]}>
                {place}
              </Text>
            )}
          </View>
          <Text style={[ota.meta, wentWell && styles.well]}>{describeOtaOp(op)}</Text>
        </View>
        {op.unread > 0 && (
          <View style={ota.countPill}>
            <FixedText style={ota.countPillText}>{op.unread > MOST_UNREAD ? `${MOST_UNREAD}+` : op.unread}</FixedText>
          </View>
        )}
        {hosted && <Figures op={op} />}
        <IconChevron />
      </View>
      {said !== '' && (
        <Text numberOfLines={1} style={ota.meta}>
          {t('otaHost.quoted', { message: said })}
        </Text>
      )}
      {op.blasts.length > 0 && <Text style={ota.meta}>{t('ops.row.blasts', { count: op.blasts.length })}</Text>}
    </Touchable>
  );
}

/**
 * Falls back to the op's own confirmed count when there is no score or the score has no QSO
 * number. A scored 0 is still a score and is shown as such; missing points become a dash.
 */
function Figures({ op: { score, confirmed } }: { readonly op: OtaHostedOp }) {
  const ota = useOtaStyles();
  const t = useT();
  if (score === null || score.qsos === null) {
    return (
      <Text style={ota.figure}>
        {confirmed}
        <Text style={ota.meta}>{t('ops.row.qso')}</Text>
      </Text>
    );
  }
  return (
    <>
      <OtaStat value={score.qsos} label={t('opDetail.stat.qsos')} />
      <OtaStat value={score.points ?? '—'} label={t('opDetail.stat.points')} />
    </>
  );
}

/**
 * `when` takes the rest of its line, which pushes the date to the right edge. `texts` may shrink
 * below its content, so a long place is cut off instead of pushing the pill and the chevron out.
 */
const useStyles = makeStyles(({ colors }) => ({
  list: { gap: 12 },
  row: { gap: 6 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  when: { flex: 1, textAlign: 'right' },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  who: { flexDirection: 'row', alignItems: 'baseline', gap: 8 },
  place: { flexShrink: 1 },
  well: { color: colors.text },
}));
