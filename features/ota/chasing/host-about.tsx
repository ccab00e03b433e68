/*
 * Draws the card that tells about one host: where the host is, how long the op still runs, its
 * figures, the user's own log entry and what the bot answered. Everything comes from the one
 * `Host` object, whose `facts` already weigh the site against the bot, so the parts here mostly
 * choose words and leave out what is unknown. Below that stands one button for newer data, which
 * either reads the site again or sends the bot an info command. The outcome of that command is
 * shown at the foot of the card.
 */
import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { HAS_BACK_END } from '../../../foundation/build-settings';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { InfoTip, makeStyles, ProblemText, useClock, useUnits } from '../../../ui';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { useGridPlace } from '../../grid/grid-place';
import { describeGridPrecision, parseGrid } from '../../grid/maidenhead';
import { usePlaceName } from '../../grid/place-name';
import { OtaCard, OtaDivider, OtaOutlineButton, OtaStat, OtaTimeBar } from '../kit';
import { dayPart, placeOf, reachBetween } from '../people/places';
import { SiteButton } from '../site/site-button';
import { logbookEntryFor } from '../site/site-now';
import { useDayPartWords, useOwnPlace, useReachWords } from '../texts/use-fill-values';
import { useOtaStyles } from '../use-ota-styles';
import { ENDING_SOON_MINUTES, timeLeftShare } from './host-order';
import type { Host } from './use-host';

/**
 * Given to `usePlaceName` while no place is known, because a hook has to be called on every
 * render. Being one constant, it also keeps the same identity from render to render.
 */
const NOWHERE = { latitude: null, longitude: null };

/** What is known of a host, and the way to know more. */
export function HostAbout({ host }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  // Decides which button the card gets. Both conditions must hold for the site to be asked;
  // otherwise the question goes out as a message, and its text is previewed until the host is
  // worked.
  const asksSite = useEngineValue(({ config }) => HAS_BACK_END && config.otaSource === 'internet');
  const { callsign, bot, talk, chase, facts, site, now } = host;
  const { commands, manifest, messages } = bot;
  // `infoReplies` are printed word for word as long as there is no `botInfo` made from them. The
  // note that nothing came back needs a `lastInfo` that didn't fail and no replies at all, so a
  // failed message isn't mistaken for a silent bot.
  const { botInfo, infoReplies, lastInfo } = talk;
  // Matches the name handed to `runCommand` below, so another running command leaves this button
  // enabled.
  const isAsking = commands.busy === 'info';
  return (
    <OtaCard>
      {facts.description !== null && <Text style={ota.title}>{facts.description}</Text>}
      <HostPlace host={host} />
      <TimeLeft host={host} />
      {facts.figures.length > 0 && (
        <>
          <OtaDivider inset={0} />
          <View style={ota.statsRow}>
            {facts.figures.map(({ key, value }) => (
              <OtaStat
                key={key}
                style={ota.statsCell}
                value={key === 'rank' ? t('otaHost.stat.rankValue', { rank: value }) : value}
                label={t(key === 'points' ? 'otaHost.pointsLabel' : `otaHost.stat.${key}`)}
              />
            ))}
          </View>
        </>
      )}
      <OwnEntry host={host} />
      {botInfo?.info.notHosting && <Text style={ota.body}>{t('otaHost.notHosting', { callsign })}</Text>}
      {!botInfo &&
        infoReplies.map(({ id, text, createdAt }) => (
          <View key={id} style={ota.said}>
            <Text style={ota.body}>{text}</Text>
            <Text style={ota.meta}>{relativeAgePhrase(createdAt, now)}</Text>
          </View>
        ))}
      {lastInfo && lastInfo.state !== 'failed' && infoReplies.length === 0 && (
        <Text style={ota.meta}>{t('otaHost.nothingBack')}</Text>
      )}
      <View style={styles.buttons}>
        {asksSite ? (
          <OtaOutlineButton
            label={site.refreshing ? t('ota.chase.refreshing') : t('ota.chase.refreshInternet')}
            disabled={site.refreshing}
            style={styles.grows}
            onPress={site.refreshFromSite}
          />
        ) : (
          <OtaOutlineButton
            label={t(isAsking ? 'otaHost.sending' : lastInfo ? 'otaHost.askAgain' : 'otaHost.requestInfo')}
            disabled={isAsking}
            style={styles.grows}
            onPress={() => void commands.runCommand('info', 'info', { callsign })}
          />
        )}
        {facts.op && <SiteButton url={facts.op.url} />}
      </View>
      {facts.readAt !== null && (
        <Text style={ota.meta}>{t('otaHost.fromSite.read', { age: relativeAgePhrase(facts.readAt, now) })}</Text>
      )}
      {chase.status !== 'worked' && !asksSite && (
        <CommandPreview addressee={manifest.callsign} text={commands.textOf('info', { callsign })} />
      )}
      <SendStatus message={lastInfo} label={`INFO ${callsign}`} thread={messages} silenceHint={manifest.silenceHint} />
      <ProblemText text={commands.problem} style={ota.problem} />
    </OtaCard>
  );
}

/**
 * Puts together up to three lines: grid and place name, distance with time of day, and coordinates
 * worked out from the grid. The hooks run before the early return, as their order must not change
 * between renders.
 */
function HostPlace({ host: { facts, station, talk, chase, now } }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { system } = useUnits();
  const reachWords = useReachWords();
  const dayPartWords = useDayPartWords();
  const own = useOwnPlace();
  const { grid, live } = facts;
  const place = placeOf(station, grid);
  // Stays null when the station's exact place is known, because the grid then no longer limits how
  // closely the place may be named.
  const square = place?.exact ? null : parseGrid(grid ?? '');
  const sitePlace = useGridPlace(live?.grid ?? null);
  // A square of precision 4 or less covers far more than one town, so just the region is asked
  // for.
  const name = usePlaceName(place?.point ?? NOWHERE, {
    includeCountry: true,
    regionOnly: square !== null && square.precision <= 4,
  });
  // Needs both ends, the user's place and the host's. Unless the reach is exact, its distance is
  // worded as "about".
  const reach = reachBetween(own, place);
  const distance = reachWords(reach);
  // The name of the live op's grid wins, then the name of the place, then the country from the
  // site. Missing parts are dropped along with their separator, so a grid without any name stands
  // alone.
  const where = [grid, sitePlace?.name ?? name ?? live?.country].filter(Boolean).join(' · ');
  // Coordinates are spelled out just while there is no station to go by. An empty string stands in
  // for a missing grid.
  const reported = station === null ? parseGrid(talk.botInfo?.info.grid ?? chase.grid ?? '') : null;
  // The time of day follows from the longitude and `now`, so it needs a place but no time zone.
  const there = place && dayPartWords(dayPart(place.point.longitude, now));
  if (where === '' && !place) return null;
  return (
    <View style={styles.texts}>
      {where !== '' && (
        <Text numberOfLines={2} style={ota.body}>
          {where}
        </Text>
      )}
      {(distance !== null || there !== null) && (
        <Text style={ota.meta}>
          {distance !== null && (
            <Text style={ota.metaStrong}>{reach?.exact ? distance : t('ota.about', { distance })}</Text>
          )}
          {distance !== null && there !== null && ' · '}
          {there}
        </Text>
      )}
      {reported && (
        <Text style={ota.meta}>
          {reported.latitude.toFixed(3)}, {reported.longitude.toFixed(3)} ·{' '}
          {t('otaHost.fromGrid', { detail: describeGridPrecision(reported, system) })}
        </Text>
      )}
    </View>
  );
}

/**
 * Shows the minutes left as figure and bar. Null means that the time is unknown or the op is over,
 * and hides the whole block; 0 is still shown.
 */
function TimeLeft({ host: { facts, talk, now } }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  const { minutesLeft, deadline, live } = facts;
  if (minutesLeft === null) return null;
  const isEnding = minutesLeft < ENDING_SOON_MINUTES;
  // With a live op the `botInfo` is passed over, so the tip can't explain a figure that came from
  // the site. The 0 for `at` is never shown, since the tip requires `info`.
  const { info, at = 0 } = live ? {} : (talk.botInfo ?? {});
  let tip: ReactNode = null;
  // The tip tells what the bot said and when, because the figure beside it has been counted down
  // since. If the bot said 20 minutes and that was 8 minutes ago, the figure is 12 and the tip
  // names the 20.
  if (info && info.minutesLeft !== null) {
    tip = (
      <InfoTip label={t('otaHost.countingDown.label')} placement="ota-host-time">
        {t('otaHost.countingDown', { minutes: info.minutesLeft, age: relativeAgePhrase(at, now) })}
      </InfoTip>
    );
  }
  return (
    <View style={styles.time}>
      <View style={styles.timeHead}>
        <Text style={[ota.figure, isEnding && ota.figureEnding]}>{t('ota.chase.opLeft', { left: minutesLeft })}</Text>
        {tip}
        {deadline !== null && (
          <Text style={[ota.meta, styles.deadline]}>{t('otaHost.site.deadline', { time: clock(deadline) })}</Text>
        )}
      </View>
      <OtaTimeBar share={timeLeftShare(minutesLeft)} tone={isEnding ? 'ending' : 'good'} />
    </View>
  );
}

/** The user in the host's log. */
function OwnEntry({ host: { facts, site, own } }: { readonly host: Host }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  const t = useT();
  const { clock } = useClock();
  // Without a live op no entry is looked up, so a log from an earlier op can't be taken for this
  // one.
  const entry = facts.live && logbookEntryFor(facts.page, own);
  if (!entry) return null;
  // An entry without an end takes the time the page was fetched. The time is used in the wording
  // of complete entries alone, so one still open doesn't show it.
  const time = clock(entry.endedAt ?? site.opPage?.fetchedAt ?? 0);
  const { complete, points } = entry;
  // Points are compared with null, so an entry worth 0 points still names them.
  const words = !complete
    ? t('otaHost.site.you.chasing')
    : points === null
      ? t('otaHost.site.you.loggedNoPoints', { time })
      : t('otaHost.site.you.logged', { time, points });
  return <Text style={[ota.title, styles.logged]}>{words}</Text>;
}

/**
 * The automatic margin of `deadline` pushes it to the far end of its row. `grows` gives the
 * refresh or info button the width that the site button leaves.
 */
const useStyles = makeStyles(({ stateColors }) => ({
  texts: { gap: 2 },
  time: { gap: 6 },
  timeHead: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  deadline: { marginLeft: 'auto' },
  buttons: { flexDirection: 'row', gap: 10 },
  grows: { flex: 1 },
  logged: { color: stateColors.repeatedInk },
}));
