/*
 * Lists the stations in the host's log for the op that is on the air, with a line above naming the
 * latest contacts. `logOrder` sorts the entries, and `LogRow` draws each with its state, message
 * and points. A long list is cut short until the user opens it. Nothing is drawn without a live op
 * or with an empty log.
 */
import { Fragment, useState } from 'react';
import { Text, View } from 'react-native';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { IconCheck, makeStyles, radius, Touchable, useTheme } from '../../../ui';
import { sameStation } from '../bot/calls';
import { OtaDivider, OtaSectionLabel } from '../kit';
import type { OtaLogbookEntry } from '../site/site-pages';
import { useOtaStyles } from '../use-ota-styles';
import type { Host } from './use-host';

/**
 * Rows shown while the list is closed. With 6 entries there is no button to open it; the seventh
 * brings one.
 */
const SHOWN = 6;
const LAST_NAMED = 4;

/** Whom the host has in the log, as the programme's site has it. */
export function HostLog({ host: { facts, own, now } }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const [isOpen, setOpen] = useState(false);
  // An op that isn't live gives an empty log, even if its page is still at hand.
  const log = facts.live ? (facts.page?.logbook ?? []) : [];
  if (log.length === 0) return null;
  const entries = logOrder(log, own);
  // Keeps complete entries with a known end. Building new objects also tells the compiler that
  // `endedAt` is a number.
  const worked = log.flatMap(({ complete, endedAt, callsign }) =>
    complete && endedAt !== null ? [{ callsign, endedAt }] : [],
  );
  // Sorting in place is harmless here, as `worked` was made just above and isn't the page's own
  // array.
  const latest = worked.sort((a, b) => b.endedAt - a.endedAt).slice(0, LAST_NAMED);
  return (
    <>
      <OtaSectionLabel text={t('otaHost.log.title', { count: log.length })} />
      {latest[0] && (
        <Text style={ota.meta}>
          {t('otaHost.site.lastQsl', {
            age: relativeAgePhrase(latest[0].endedAt, now),
            calls: latest.map(({ callsign }) => callsign).join(', '),
          })}
        </Text>
      )}
      <View style={ota.cardFlush}>
        {entries.slice(0, isOpen ? entries.length : SHOWN).map((entry, index) => {
          // The user's own row has a background of its own and goes without a line above it.
          const isOwn = sameStation(entry.callsign, own);
          return (
            <Fragment key={`${entry.callsign} ${entry.startedAt} ${entry.endedAt}`}>
              {index > 0 && !isOwn && <OtaDivider />}
              <LogRow entry={entry} isOwn={isOwn} />
            </Fragment>
          );
        })}
        {entries.length > SHOWN && (
          <>
            <OtaDivider />
            <Touchable role="button" aria-expanded={isOpen} style={styles.more} onPress={() => setOpen(!isOpen)}>
              <Text style={ota.link}>
                {isOpen ? t('otaHost.log.showFewer') : t('otaHost.log.showAll', { count: log.length })}
              </Text>
            </Touchable>
          </>
        )}
      </View>
    </>
  );
}

/** The user first, then who still waits, then who was worked; each of them the newest first. */
function logOrder(log: readonly OtaLogbookEntry[], own: string): readonly OtaLogbookEntry[] {
  // The second comparison matters for the user's own entries, which share rank 0: an open one
  // comes before a complete one. For others the rank has already settled that. Entries without any
  // time count as 0 and end up last in their group.
  const rank = ({ callsign, complete }: OtaLogbookEntry) => (sameStation(callsign, own) ? 0 : complete ? 2 : 1);
  const time = ({ endedAt, startedAt }: OtaLogbookEntry) => endedAt ?? startedAt ?? 0;
  // `toSorted` returns a copy, so the log held in the facts keeps its order.
  return log.toSorted((a, b) => rank(a) - rank(b) || Number(a.complete) - Number(b.complete) || time(b) - time(a));
}

function LogRow({ entry, isOwn }: { readonly entry: OtaLogbookEntry; readonly isOwn: boolean }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const { stateColors } = useTheme();
  const t = useT();
  const { callsign, complete, country, grid, message, points } = entry;
  // A message is quoted whether or not the contact is complete. Without one, an open entry says
  // that it waits and a complete one says nothing more.
  const said = message ? t('otaHost.quoted', { message }) : complete ? null : t('otaHost.step.waiting');
  return (
    <View style={[ota.row, isOwn && styles.own]}>
      {complete ? <IconCheck size={16} color={stateColors.delivered} /> : <View style={styles.ring} />}
      <View style={styles.texts}>
        <Text style={ota.callsignSmall}>
          {callsign}
          {isOwn && <Text style={styles.you}> {t('otaHost.log.you')}</Text>}
        </Text>
        <Text style={ota.meta}>{[country ?? grid, said].filter(Boolean).join(' · ')}</Text>
      </View>
      {complete && points !== null && (
        <Text style={[ota.figure, styles.points]}>{t('otaHost.log.points', { points })}</Text>
      )}
    </View>
  );
}

/**
 * The ring measures 14 plus a margin of 1 on both sides, 16 in all like the check icon, so the
 * callsigns line up.
 */
const useStyles = makeStyles(({ colors, stateColors }) => ({
  more: { minHeight: 44, alignItems: 'center', justifyContent: 'center' },
  own: { backgroundColor: colors.fieldDest },
  ring: { width: 14, height: 14, margin: 1, borderRadius: radius.pill, borderWidth: 2, borderColor: stateColors.sent },
  texts: { flex: 1, minWidth: 0, gap: 1 },
  you: { color: stateColors.sent },
  points: { color: stateColors.repeatedInk },
}));
