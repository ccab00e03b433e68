/*
 * Draws what came of one op: a card with its role, result line, words and a wrapping row of
 * figures, then notes or the other side's place under the card. Nearly every part branches on
 * op.role, because a hosted op carries a score, contacts and a comment, while a chased one carries
 * an outcome, a grid and two messages. Figures are gathered as label and value pairs, results
 * before times, so that one loop can draw both roles. Everything is derived from the op on each
 * render, and nothing is kept here.
 */
import { Text, View } from 'react-native';
import { minutesLeft } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { fonts, makeStyles, useClock } from '../../../ui';
import { useGridPlace } from '../../grid/grid-place';
import { describeOtaOp, type OtaChasedOp, type OtaHistoryOp, type OtaHostedOp } from '../bot/history';
import { countedContacts } from '../bot/session';
import { OtaCard, OtaStat } from '../kit';
import { useOtaStyles } from '../use-ota-styles';
import { OpRole } from './op-role';

interface Figure {
  readonly label: string;
  readonly value: string | number;
}

/** How the op went. */
export function Summary({ op }: { readonly op: OtaHistoryOp }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Labels serve as React keys further down, so no two figures of one op may share a label.
  const figures = [...useResults(op), ...useTimes(op)];
  const place = op.role === 'hosted' ? op.from : null;
  return (
    <>
      <OtaCard>
        <View style={styles.head}>
          <OpRole role={op.role} />
          {place !== null && (
            <Text numberOfLines={1} style={[ota.mono, styles.shrinks]}>
              {t('opDetail.from', { place })}
            </Text>
          )}
        </View>
        <Text style={styles.result}>{describeOtaOp(op)}</Text>
        <Words op={op} />
        <View style={styles.figures}>
          {figures.map(({ label, value }) => (
            <OtaStat key={label} style={styles.figure} label={label} value={value} />
          ))}
        </View>
      </OtaCard>
      {op.role === 'hosted' ? <HostedNotes op={op} /> : <HostPlace grid={op.grid} />}
    </>
  );
}

/**
 * Calls the hook once and hands t on, so that the two builders are plain functions and may be
 * chosen by role without breaking the rules of hooks.
 */
function useResults(op: OtaHistoryOp): readonly Figure[] {
  const t = useT();
  return op.role === 'hosted' ? hostedResults(op, t) : chasedResults(op, t);
}

type T = ReturnType<typeof useT>;

/**
 * Without a count from the score, the confirmed contacts stand in, marked with an asterisk:
 * confirmed 4 gives "4*", while a score of 6 gives 6. Only null or undefined falls through, so a
 * scored 0 stays 0.
 */
function hostedResults({ score, confirmed, contacts }: OtaHostedOp, t: T): readonly Figure[] {
  return [
    { label: t('opDetail.stat.qsos'), value: score?.qsos ?? `${confirmed}*` },
    { label: t('opDetail.stat.points'), value: score?.points ?? '—' },
    { label: t('opDetail.stat.chasers'), value: countedContacts(contacts).length },
    { label: t('opDetail.stat.unanswered'), value: score?.unanswered ?? '—' },
  ];
}

/**
 * chasedResults indexes this directly with the outcome, so a new outcome needs an entry here.
 */
const RESULTS = {
  worked: 'opDetail.result.qsl',
  unconfirmed: 'opDetail.result.noQsl',
  'position-needed': 'opDetail.result.noPosit',
  refused: 'opDetail.result.refused',
  called: 'opDetail.result.noReply',
} as const;

function chasedResults({ outcome, grid }: OtaChasedOp, t: T): readonly Figure[] {
  return [
    { label: t('opDetail.stat.result'), value: t(RESULTS[outcome]) },
    ...(grid === null ? [] : [{ label: t('opDetail.stat.theirGrid'), value: grid }]),
  ];
}

/**
 * An op that has not ended gets one figure with its start alone. An ended one gets the range and
 * also its length, taken from the difference of the two times.
 */
function useTimes({ startedAt, endedAt }: OtaHistoryOp): readonly Figure[] {
  const t = useT();
  const { clock } = useClock();
  const from = clock(startedAt);
  const label = t('opDetail.stat.window');
  if (endedAt === null) return [{ label, value: t('opDetail.window.open', { from }) }];
  return [
    { label, value: t('opDetail.window.range', { from, to: clock(endedAt) }) },
    { label: t('opDetail.stat.length'), value: minutesLeft(endedAt - startedAt) },
  ];
}

function Words({ op }: { readonly op: OtaHistoryOp }) {
  const ota = useOtaStyles();
  const t = useT();
  if (op.role === 'hosted') {
    if (op.comment === '') return null;
    return <Text style={ota.body}>{t('otaHost.quoted', { message: op.comment })}</Text>;
  }
  const { message, qslMessage } = op;
  return (
    <>
      {message !== '' && <Text style={ota.body}>{t('opDetail.youSaid', { message })}</Text>}
      {qslMessage && <Text style={ota.body}>{t('opDetail.theySaid', { message: qslMessage })}</Text>}
    </>
  );
}

/**
 * The hook runs before the null check because hooks can't be skipped between renders. Nothing is
 * drawn until both the grid and a place for it are known.
 */
function HostPlace({ grid }: { readonly grid: string | null }) {
  const ota = useOtaStyles();
  const t = useT();
  const place = useGridPlace(grid);
  if (grid === null || !place) return null;
  const words = place.level === 'city' ? 'opDetail.gridNear' : 'opDetail.gridIn';
  return <Text style={ota.meta}>{t(words, { grid, place: place.name })}</Text>;
}

/**
 * The first two notes exclude each other: a null score makes the optional chain undefined, which
 * is not false. The adopted note can join either one.
 */
function HostedNotes({ op: { score, adopted } }: { readonly op: OtaHostedOp }) {
  const ota = useOtaStyles();
  const t = useT();
  return (
    <>
      {score === null && <Text style={ota.meta}>{t('opDetail.ownCount')}</Text>}
      {score?.final === false && <Text style={ota.meta}>{t('opDetail.midOpScore')}</Text>}
      {adopted && <Text style={ota.meta}>{t('opDetail.adopted')}</Text>}
    </>
  );
}

/**
 * A figure takes at least a third of the row, so at most three fit side by side: a finished hosted
 * op has four results and two times, which makes two rows or more.
 */
const useStyles = makeStyles(({ colors }) => ({
  head: { flexDirection: 'row', alignItems: 'baseline', gap: 10 },
  shrinks: { flexShrink: 1 },
  result: { fontFamily: fonts.heading, fontSize: 19, lineHeight: 24, color: colors.text },
  figures: { flexDirection: 'row', flexWrap: 'wrap', rowGap: 12 },
  // The times of a window need more on a phone.
  figure: { minWidth: '33.33%', maxWidth: '100%', paddingRight: 12 },
}));
