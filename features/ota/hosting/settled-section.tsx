/*
 * Draws two lists for the page of the user's own op: the settled rows, and the calls that the site
 * alone knows of. Settled rows arrive already merged and sorted, and each is drawn as a blast or
 * as a contact. Which contact is open and whether the list is cut short are kept on the desk, so
 * presses go out through change and come back as props. For a contact, the bot's delivery state is
 * joined with what the site's fresh page says about the same callsign.
 */
import { Fragment } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { Callsign, IconCheck, InfoTip, makeStyles, Touchable, useClock, useTheme } from '../../../ui';
import { deliveryStateLabel } from '../../delivery/delivery-texts';
import { SendStatus } from '../../delivery/send-status';
import { useGridPlace } from '../../grid/grid-place';
import type { OtaReceivedBlast } from '../bot/broadcasts';
import type { OtaContact } from '../bot/session';
import type { OtaBot } from '../bot/use-ota-bot';
import { OtaCard, OtaDivider, OtaSectionLabel } from '../kit';
import { logbookEntryFor } from '../site/site-now';
import type { OtaLogbookEntry } from '../site/site-pages';
import { useSiteWordText } from '../site/site-word-text';
import { useOtaStyles } from '../use-ota-styles';
import type { ChangeDesk, OpDesk } from './op-desk';
import { type SettledRow, siteWord } from './own-op';
import type { OwnOp } from './use-own-op';
import { withoutCountry } from './waiting-card';

/**
 * A list of exactly five gets no button; with seven rows, five are drawn and the button offers all
 * 7.
 */
const SHOWN_AT_FIRST = 5;

interface SettledSectionProps {
  readonly bot: OtaBot;
  /**
   * Supplies the confirmed count and the fresh site page that each contact is looked up in.
   */
  readonly op: OwnOp;
  /**
   * Drawn in the order given and cut from the end, so the newest must come first for the short
   * list to show the latest.
   */
  readonly rows: readonly SettledRow[];
  readonly desk: OpDesk;
  readonly change: ChangeDesk;
}

/** The contacts that have their QSL, and what was said to everybody. */
export function SettledSection({ bot, op, rows, desk, change }: SettledSectionProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  if (rows.length === 0) return null;
  // The desk holds a single openContact, so opening one row closes the other, and pressing the
  // open one sets it to null. The count in the heading is op.confirmed and not the number of rows,
  // since blasts and superseded calls are rows too.
  const { showsAllSettled, openContact } = desk;
  return (
    <>
      <OtaSectionLabel text={t('ota.op.confirmed')} count={op.confirmed} />
      <View style={ota.cardFlush}>
        {(showsAllSettled ? rows : rows.slice(0, SHOWN_AT_FIRST)).map((row, index) => (
          <Fragment key={row.kind === 'blast' ? row.blast.id : row.contact.id}>
            {index > 0 && <OtaDivider />}
            {row.kind === 'blast' ? (
              <BlastRow blast={row.blast} />
            ) : (
              <ContactRow
                bot={bot}
                op={op}
                contact={row.contact}
                isOpen={openContact === row.contact.id}
                onToggle={() => change({ openContact: openContact === row.contact.id ? null : row.contact.id })}
              />
            )}
          </Fragment>
        ))}
        {rows.length > SHOWN_AT_FIRST && (
          <>
            <OtaDivider />
            <Touchable
              role="button"
              scaleTo={1}
              wash
              onPress={() => change({ showsAllSettled: !showsAllSettled })}
              style={[ota.row, styles.centred]}
            >
              <Text style={ota.link}>
                {showsAllSettled ? t('ota.op.showFewer') : t('ota.op.showAll', { count: rows.length })}
              </Text>
            </Touchable>
          </>
        )}
      </View>
    </>
  );
}

/**
 * A blast has nothing to unfold, so its whole message is shown and the row takes no presses apart
 * from the callsign link.
 */
function BlastRow({ blast: { at, sender, message } }: { readonly blast: OtaReceivedBlast }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  return (
    <View style={[ota.row, styles.blast]}>
      <View style={styles.line}>
        <Text style={ota.sectionLabel}>{t('ota.op.blastFrom')}</Text>
        <Callsign value={sender} link />
        <Text style={ota.meta}>{clock(at)}</Text>
      </View>
      <Text style={ota.body}>{message}</Text>
    </View>
  );
}

interface ContactRowProps {
  readonly bot: OtaBot;
  readonly op: OwnOp;
  readonly contact: OtaContact;
  /**
   * Decided by the parent from the desk. An open row lifts the one-line limit on the meta text and
   * shows the message and the state of the QSL.
   */
  readonly isOpen: boolean;
  readonly onToggle: () => void;
}

function ContactRow({ bot, op, contact, isOpen, onToggle }: ContactRowProps) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { stateColors } = useTheme();
  const t = useT();
  const { clock } = useClock();
  const { callsign, at, grid, message, qsl, qslMessage, qslRepeat, supersededBy, supersededAt } = contact;
  // The station called again and a later contact took this one's place. The row then loses its
  // check mark, points, site problem and send status, which would otherwise suggest that this call
  // was confirmed.
  const isSuperseded = supersededBy !== null;
  // Null when the site has no entry for the callsign, or has an incomplete one while the QSL is
  // still outstanding.
  const site = useSiteWordText()(siteWord(contact, op.fresh));
  // Only a word that isn't a problem goes into the meta line. A problem gets a line of its own in
  // the problem style, so it must not appear here as well.
  const note = site && !site.isProblem ? site.text : null;
  const entry = logbookEntryFor(op.fresh?.page ?? null, callsign);
  // Null hides the figure, while 0 would be shown as +0. The entry is looked up by callsign, so a
  // superseded call would find the same entry as its successor and show the points twice.
  const points = !isSuperseded && entry?.complete ? entry.points : null;
  // The site's complete entry comes first, then its harmless note, and the delivery state of the
  // QSL last. The logged text is used even when there are points, as these stand apart at the
  // right.
  const outcome = entry?.complete ? t('ota.contacts.loggedNoPoints') : (note ?? deliveryStateLabel(qsl?.state, t));
  // Missing parts are filtered out before joining, so no separator is left dangling: without a
  // grid only the outcome remains. With neither, the result is an empty string and the line isn't
  // drawn. For a superseded call, the time of the newer call replaces both parts.
  const meta = supersededAt === null ? [grid, outcome].filter(Boolean).join(' · ') : calledAgain(supersededAt);

  // Used above its declaration, which works because function declarations are hoisted; clock,
  // which it needs, is already set by then.
  function calledAgain(time: number) {
    return t('ota.contacts.calledAgain', { time: clock(time) });
  }

  // The button fills the row and is drawn first, so everything after it lies on top. Those layers
  // let presses through: none ignores them altogether, and box-none still leaves the callsign link
  // its own. A new element in the row without one of these settings would block the toggle where
  // it stands.
  return (
    <View>
      <View style={ota.row}>
        {/* The callsign is a link of its own, so the button lies under it and not around it. */}
        <Touchable
          role="button"
          aria-label={[callsign, clock(at), meta].join(', ')}
          aria-expanded={isOpen}
          scaleTo={1}
          wash
          onPress={onToggle}
          style={styles.under}
        />
        <View pointerEvents="none" style={styles.mark}>
          {!isSuperseded && <IconCheck size={16} color={stateColors.delivered} />}
        </View>
        <View pointerEvents="box-none" style={styles.texts}>
          <View pointerEvents="box-none" style={styles.line}>
            <Callsign value={callsign} link />
            <View pointerEvents="none">
              <Text style={ota.meta}>{clock(at)}</Text>
            </View>
          </View>
          <View pointerEvents="none">
            {meta !== '' && (
              <Text numberOfLines={isOpen ? undefined : 1} style={ota.meta}>
                {meta}
              </Text>
            )}
            {!isSuperseded && site?.isProblem && <Text style={ota.problem}>{site.text}</Text>}
          </View>
        </View>
        {points !== null && (
          <View pointerEvents="none">
            <Text style={[ota.figure, { color: stateColors.delivered }]}>+{points}</Text>
          </View>
        )}
      </View>
      {isOpen && (
        <View style={styles.more}>
          {message !== '' && (
            <View style={ota.said}>
              <Text style={ota.body}>{message}</Text>
            </View>
          )}
          {qslRepeat && <Text style={ota.meta}>{t('ota.contacts.repeat')}</Text>}
          {qslMessage !== null && <Text style={ota.meta}>{t('opDetail.youSaid', { message: qslMessage })}</Text>}
          {!isSuperseded && (
            <SendStatus
              message={qsl}
              label={`QSL ${callsign}`}
              keepMs={Number.POSITIVE_INFINITY}
              thread={bot.messages}
              silenceHint={bot.manifest.silenceHint}
              note={note ?? undefined}
            />
          )}
        </View>
      )}
    </View>
  );
}

/** Those who have called, as the site knows, and of whom the bot hasn't told yet. */
export function SiteOnlySection({ calls }: { readonly calls: readonly OtaLogbookEntry[] }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  // Without calls the heading goes too, and not just the card.
  if (calls.length === 0) return null;
  // Used both as the visible heading and as the label of the tip, so the two can't differ.
  const label = t('ota.contacts.notRelayed', { count: calls.length });
  // A station may stand in the logbook more than once, so the key joins the callsign with its
  // start. An unknown start gives false and is filtered out, leaving the grid alone with no
  // separator.
  return (
    <>
      <OtaSectionLabel
        text={label}
        right={
          <InfoTip label={label} placement="ota.contacts.notRelayed">
            {t('ota.contacts.notRelayed.note')}
          </InfoTip>
        }
      />
      <OtaCard tone="quiet" style={styles.flush}>
        {calls.map(({ callsign, grid, startedAt, message }, index) => (
          <Fragment key={`${callsign} ${startedAt}`}>
            {index > 0 && <OtaDivider />}
            <View style={[ota.row, styles.blast]}>
              <View style={styles.line}>
                <Callsign value={callsign} link />
                <Text style={ota.meta}>
                  {[grid, startedAt !== null && clock(startedAt)].filter(Boolean).join(' · ')}
                </Text>
              </View>
              <ContactPlace grid={grid} />
              {message ? <Text style={ota.body}>{message}</Text> : null}
            </View>
          </Fragment>
        ))}
      </OtaCard>
    </>
  );
}

/**
 * A component of its own because the place comes from a hook, and hooks can't be called inside the
 * map over a list of changing length. Nothing is drawn until there is a place for the grid.
 */
function ContactPlace({ grid }: { readonly grid: string | null }) {
  const ota = useOtaStyles();
  const place = useGridPlace(grid);
  if (!place) return null;
  return (
    <Text numberOfLines={1} style={ota.meta}>
      {withoutCountry(place.name)}
    </Text>
  );
}

/**
 * In more, paddingLeft overrides the 14 of paddingHorizontal on that side, so the unfolded part is
 * set in by 40. In flush, the padding goes so that dividers reach the edges of the card, and
 * overflow clips the rows to its shape.
 */
const useStyles = makeStyles(() => ({
  centred: { justifyContent: 'center' },
  blast: { flexDirection: 'column', alignItems: 'flex-start', gap: 4 },
  line: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  under: StyleSheet.absoluteFill,
  mark: { width: 16 },
  texts: { flex: 1, minWidth: 0, gap: 2 },
  more: { gap: 8, paddingHorizontal: 14, paddingBottom: 12, paddingLeft: 40 },
  flush: { padding: 0, gap: 0, overflow: 'hidden' },
}));
