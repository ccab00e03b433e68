/*
 * Renders two parts of an op's page: the list of calls that came in and the messages exchanged
 * with the bot. Both take their data as props and keep no state of their own. A contact goes
 * through Chaser, which prints its texts, and QslPill, which settles on one status; both look at
 * supersededBy first, so that a call replaced by a later one shows no QSL outcome. An event goes
 * through EventRow, which gets its new mark from the set of fresh ids and its colour from TONES
 * and the styles at the end.
 */
import { Fragment } from 'react';
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { look } from '../../../native/look';
import { Callsign, fonts, makeStyles, useClock, useTheme } from '../../../ui';
import { GridPlaceLine } from '../../grid/grid-place';
import type { OtaHistoryEvent, OtaHistoryEventKind } from '../bot/history';
import { countedContacts, type OtaContact } from '../bot/session';
import { OtaCard, OtaDivider, OtaSectionLabel, OtaStatusPill, type OtaStatusPillProps } from '../kit';
import { useOtaStyles } from '../use-ota-styles';

/** Everybody who called, in the order of their calls. */
export function OpChasers({ contacts }: { readonly contacts: readonly OtaContact[] }) {
  // The heading counts what countedContacts lets through, while the list has a row for every
  // contact passed in, so the two numbers can differ. The text for an empty list depends on the
  // full list, not on that count. Dividers go before each row but the first: three contacts get
  // two.
  const ota = useOtaStyles();
  const t = useT();
  return (
    <>
      <OtaSectionLabel text={t('opDetail.section.chasers')} count={countedContacts(contacts).length} />
      {contacts.length === 0 ? (
        <Text style={ota.meta}>{t('opDetail.chasers.none')}</Text>
      ) : (
        <View style={ota.cardFlush}>
          {contacts.map((contact, index) => (
            <Fragment key={contact.id}>
              {index > 0 && <OtaDivider />}
              <Chaser contact={contact} />
            </Fragment>
          ))}
        </View>
      )}
    </>
  );
}

function Chaser({ contact }: { readonly contact: OtaContact }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  const { at, callsign, grid, message, qslMessage, qslRefusal, qslRepeat, supersededBy } = contact;
  // A superseded call keeps its row, its message and the reply sent to it, but not its refusal or
  // repeat note. Of those two notes the refusal wins: a contact with both shows the refusal alone.
  const counts = supersededBy === null;
  return (
    <View style={styles.chaser}>
      <View style={styles.head}>
        <Text style={ota.meta}>{clock(at)}</Text>
        <Callsign value={callsign} link />
        {grid !== null && <Text style={ota.mono}>{grid}</Text>}
        <View style={styles.end}>
          <QslPill contact={contact} />
        </View>
      </View>
      <GridPlaceLine grid={grid} style={ota.meta} />
      {message !== '' && <Text style={ota.body}>{message}</Text>}
      {qslMessage && <Text style={ota.meta}>{t('opDetail.youSaid', { message: qslMessage })}</Text>}
      {counts && qslRefusal !== null && <Text style={ota.problem}>{qslRefusal}</Text>}
      {counts && qslRefusal === null && qslRepeat && <Text style={ota.meta}>{t('ota.contacts.repeat')}</Text>}
    </View>
  );
}

/**
 * The order of the tests decides. A contact that was superseded and also refused reads as called
 * again, and one with both qsl and a refusal reads as refused, so "sent" appears only when neither
 * of the others applies.
 */
function QslPill({ contact: { supersededBy, qsl, qslRefusal } }: { readonly contact: OtaContact }) {
  const t = useT();
  const pill = (): OtaStatusPillProps => {
    if (supersededBy !== null) return { label: t('opDetail.calledAgain'), tone: 'waiting' };
    if (qslRefusal !== null) return { label: t('opDetail.qslRefused'), tone: 'problem' };
    return qsl ? { label: t('opDetail.qslSent'), tone: 'worked' } : { label: t('opDetail.noQsl'), tone: 'waiting' };
  };
  return <OtaStatusPill {...pill()} />;
}

interface OpExchangeProps {
  /**
   * Each id serves as the row's key and is looked up in fresh, so ids must be unique within the
   * list.
   */
  readonly events: readonly OtaHistoryEvent[];
  /** The ids of those to mark as new. */
  readonly fresh: ReadonlySet<string>;
}

/** What went back and forth between the user and the bot. */
export function OpExchange({ events, fresh }: OpExchangeProps) {
  const t = useT();
  const styles = useStyles();
  return (
    <>
      <OtaSectionLabel text={t('opDetail.section.exchange')} count={events.length} />
      <OtaCard style={styles.exchange}>
        {events.map((event) => (
          <EventRow key={event.id} event={event} isNew={fresh.has(event.id)} />
        ))}
      </OtaCard>
    </>
  );
}

function EventRow({ event, isNew }: { readonly event: OtaHistoryEvent; readonly isNew: boolean }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { colors } = useTheme();
  const t = useT();
  const { clock } = useClock();
  const { at, direction, kind, text } = event;
  // Own messages get the outward arrow, stronger text and a darker kind label. Later styles win,
  // so a tone from TONES still replaces that label colour.
  const isOwn = direction === 'out';
  return (
    <View style={[styles.event, isNew && [styles.isNew, look.bar(colors.brand500, 3)]]}>
      <Text style={[ota.meta, styles.time]}>{clock(at)}</Text>
      <View style={styles.said}>
        <Text style={[styles.kind, isOwn && styles.own, styles[TONES[kind] ?? 'plain']]}>
          {isOwn ? '→' : '←'} {t(`opDetail.kind.${kind}`)}
        </Text>
        <Text selectable style={[ota.body, isOwn && styles.strong]}>
          {text}
        </Text>
      </View>
      {isNew && <Text style={styles.tag}>{t('opDetail.new')}</Text>}
    </View>
  );
}

/**
 * Kinds not listed fall back to "plain", an empty style, and keep the colour they had. An outgoing
 * blast, for example, first takes the colour of own messages and then the blast colour, as the
 * tone comes last. The table may stand below EventRow because it is read at render time, when the
 * module has finished loading.
 */
const TONES: Partial<Readonly<Record<OtaHistoryEventKind, 'good' | 'bad' | 'blast'>>> = {
  'host-refused': 'bad',
  'qsl-refused': 'bad',
  'on-air': 'good',
  worked: 'good',
  complete: 'good',
  blast: 'blast',
};

/**
 * The exchange card gives up its horizontal padding and each event row brings its own 14, so the
 * background of a new row reaches both edges; overflow is hidden to keep it within the card. The
 * fixed width of the time lines up the texts of all rows.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  chaser: { gap: 3, paddingHorizontal: 14, paddingVertical: 10 },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 8 },
  end: { marginLeft: 'auto' },
  exchange: { gap: 0, paddingHorizontal: 0, paddingVertical: 6, overflow: 'hidden' },
  event: { flexDirection: 'row', gap: 10, paddingHorizontal: 14, paddingVertical: 7 },
  isNew: { backgroundColor: colors.brand100 },
  time: { width: 58 },
  said: { flex: 1, minWidth: 0, gap: 1 },
  kind: { fontFamily: fonts.monoSemi, fontSize: 11, color: colors.neutral700 },
  own: { color: colors.text },
  plain: {},
  good: { color: stateColors.delivered },
  bad: { color: stateColors.failed },
  blast: { color: colors.brand600 },
  strong: { fontFamily: fonts.bodySemi },
  tag: { fontFamily: fonts.monoSemi, fontSize: 10, color: colors.brand700 },
}));
