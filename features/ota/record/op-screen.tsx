/*
 * Shows the page of one op, put together from the messages with the bot. The key in the route
 * leads to OpPage, which finds the op, has its unread messages marked as read and remembers which
 * were new. Op then goes from people to positions to distance and lays out the sections, while
 * Frame gives a found and a missing op the same kind of header. The role decides much of the
 * content: a hosted op has a share card and its callers, a chased one has links to its host.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useMemo, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { formatCallsign } from '../../../core';
import { useEngineValue, useStationsValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import {
  BackButton,
  Callsign,
  goBack,
  IconChevron,
  makeStyles,
  onComputer,
  openExternal,
  routeParam,
  Touchable,
  useClock,
  useShared,
  useTheme,
  useUnits,
} from '../../../ui';
import { shortHost } from '../../services/service-intro';
import { withReferral } from '../../support/external-lookups';
import { findOtaOp, type OtaHistoryOp } from '../bot/history';
import { countedContacts } from '../bot/session';
import { BlastList } from '../hosting/blast-list';
import { openOtaMapFocus } from '../people/map-focus';
import { OtaMiniMap } from '../people/mini-map';
import type { OtaMiniMapCounts } from '../people/mini-map-legend';
import { type OpPeople, opNumberIn, peopleOfOp } from '../people/op-people';
import { distanceFigure, type OtaOpDistance, opDistance } from '../people/placed-people';
import { useOpPlaces } from '../people/use-op-places';
import { usePlacedPeople, useUnchanged } from '../people/use-placed-people';
import { OtaShareButton } from '../share/share-button';
import { completeCardForOp } from '../share/share-cards';
import { useShareLabels } from '../share/share-labels';
import { useOtaStyles } from '../use-ota-styles';
import { OpChasers, OpExchange } from './op-exchange';
import { OpManaging } from './op-managing';
import { Summary } from './op-summary';
import { useOtaMessages } from './use-ota-ops';

/** One op of the user's, as the conversation with the bot tells it. */
export function OtaOpScreen() {
  const key = routeParam(useLocalSearchParams().key);
  // The key mounts a new page when the route changes to another op. Without it the fresh ids of
  // the previous op would stay, as they are set only once.
  return <OpPage key={key} opKey={key} />;
}

function OpPage({ opKey }: { readonly opKey: string }) {
  const ota = useOtaStyles();
  const t = useT();
  const messages = useOtaMessages();
  const ownCall = useEngineValue(({ identity }) => identity.call);
  // Null when no op in the messages has this key, which leads to the text for a missing op below.
  const op = useMemo(() => findOtaOp(messages, opKey, { ownCall }), [messages, opKey, ownCall]);
  const markRead = useEngineValue((engine) => engine.markMessagesRead);
  // The filter makes a new array on each render. useUnchanged hands back the earlier one while the
  // ids are the same, otherwise the effect below would run after every render.
  const unread = useUnchanged(op?.events.filter((event) => event.unread).map(({ id }) => id) ?? []);
  // What was new when the page opened stays marked on it.
  const [fresh, setFresh] = useState<ReadonlySet<string> | null>(null);
  // Setting state during render is allowed here because the null test lets it happen once. It has
  // to come before the effect marks the messages: with m1 and m2 unread, fresh stays {m1, m2}
  // after unread has become empty. While the op isn't found fresh stays null, so messages that
  // load late are still caught.
  if (op && fresh === null) setFresh(new Set(unread));
  // Also runs for messages that come in while the page is open. They are marked as read too, but
  // don't join fresh.
  useEffect(() => {
    if (unread.length > 0) detached('otaOp.markRead', markRead(unread));
  }, [unread, markRead]);
  // In the pass that calls setFresh the variable is still null, hence the empty set; React renders
  // again with the real one.
  if (op) return <Op op={op} ownCall={ownCall} fresh={fresh ?? new Set()} />;
  return (
    <Frame op={null} ownCall={ownCall}>
      <View style={ota.page}>
        <Text style={ota.title}>{t('opDetail.missing')}</Text>
        <Text style={ota.meta}>{t('opDetail.missing.detail')}</Text>
      </View>
    </Frame>
  );
}

interface FrameProps {
  readonly op: OtaHistoryOp | null;
  readonly ownCall: string;
  readonly children: React.ReactNode;
}

function Frame({ op, ownCall, children }: FrameProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { dateTime } = useClock();
  const insets = useSafeAreaInsets();
  // A hosted op is headed by the station it ran under, or by the user's own call if none is known,
  // and a chased one by its host. Without an op this is undefined and the general title takes its
  // place, for the eye and for the aria-label.
  const callsign = op?.role === 'hosted' ? (op.station ?? ownCall) : op?.host;
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <View style={shared.pageHeader}>
        <BackButton onPress={goBack} />
        <View role="heading" aria-level={1} aria-label={callsign ?? t('opDetail.title')} style={styles.titles}>
          {callsign === undefined ? (
            <Text style={type.navTitle}>{t('opDetail.title')}</Text>
          ) : (
            <Callsign value={callsign} size={18} link />
          )}
          <Text style={type.caption}>
            {op
              ? t('opDetail.headerSub', { role: t(`opDetail.role.${op.role}`), when: dateTime(op.startedAt) })
              : t('settings.section.ota')}
          </Text>
        </View>
      </View>
      {children}
    </View>
  );
}

interface OpProps {
  readonly op: OtaHistoryOp;
  readonly ownCall: string;
  /** The messages that were unread when the page opened. */
  readonly fresh: ReadonlySet<string>;
}

/**
 * Each step feeds the next: the people of the op, where they are, how far the worked ones lie, and
 * that distance as a figure for the share card. The map and the distance use the same placed list,
 * so they rest on the same positions.
 */
function Op({ op, ownCall, fresh }: OpProps) {
  const ota = useOtaStyles();
  const t = useT();
  const units = useUnits();
  // The whole identity formatted as a callsign, where ownCall is just its call field. This form is
  // what usePlacedPeople compares with people's callsigns to put the user where the device is.
  const own = useEngineValue(({ identity }) => formatCallsign(identity));
  const stations = useStationsValue((view) => view.stations);
  // A chased op passes null, so nothing is read from storage and the list is empty.
  const remembered = useOpPlaces(op.role === 'hosted' ? op.startedAt : null);
  const who = useMemo(() => peopleOfOp(op, own, remembered), [op, own, remembered]);
  const placed = usePlacedPeople(who.people, { own, stations, preferGrid: true });
  // Null leaves out the sentence about the distance and also gives the share card no figure.
  const distance = opDistance(placed, who.worked);
  const reached = useDistanceFigure(distance);
  const labels = useShareLabels();
  const openOpMap = useOpMap(op, who);
  // Scrolling stops while a finger is on the map, so that a drag moves the map and not the page.
  const [isMapTouched, setMapTouched] = useState(false);
  const hosted = op.role === 'hosted';
  // A chased op has a single caller, the user.
  const callers = hosted ? countedContacts(op.contacts).length : 1;
  // Waiting is what remains of the callers: five counted callers with three worked leave two
  // unanswered. For a chased op, one caller and one worked leave none.
  const counts: OtaMiniMapCounts = {
    worked: who.worked.length,
    waiting: callers - who.worked.length,
    waitingLabel: 'unanswered',
    hostLabel: hosted ? undefined : 'host',
  };
  return (
    <Frame op={op} ownCall={ownCall}>
      <ScrollView style={ota.screen} contentContainerStyle={ota.page} scrollEnabled={!isMapTouched}>
        <Summary op={op} />
        {distance && (
          <Text style={ota.body}>
            {t('ota.end.distance', {
              count: distance.counted,
              distance: units.distance(distance.km, { whole: true }),
            })}
          </Text>
        )}
        {hosted && (
          <OtaShareButton card={completeCardForOp(op, ownCall, labels, reached)} note={t('ota.share.completeNote')} />
        )}
        <OtaMiniMap points={placed} onOpen={openOpMap} onTouchActive={setMapTouched} counts={counts} />
        {hosted && <OpChasers contacts={op.contacts} />}
        <BlastList label={t('opDetail.section.blasts')} count={op.blasts.length} blasts={op.blasts} />
        <OpExchange events={op.events} fresh={fresh} />
        <OpLinks op={op} />
        <Text style={ota.meta}>{t(onComputer() ? 'opDetail.footer.computer' : 'opDetail.footer')}</Text>
        <OpManaging op={op} />
      </ScrollView>
    </Frame>
  );
}

/**
 * The hooks stand before the early return because React needs them called in the same order on
 * every render. The label follows the unit that distanceFigure returns, not the user's setting, so
 * number and unit can't disagree.
 */
function useDistanceFigure(distance: OtaOpDistance | null) {
  const t = useT();
  const { system } = useUnits();
  if (!distance) return null;
  const { value, unit } = distanceFigure(distance.km, system);
  return { value, label: t(unit === 'km' ? 'ota.end.km' : 'ota.end.miles') };
}

/** Opens the large map with the people of the op. */
function useOpMap({ url }: OtaHistoryOp, { callsign, people }: OpPeople): () => void {
  const t = useT();
  const router = useRouter();
  return () => {
    // Worked out on the press. If the address gives no op number, the title is the callsign alone.
    const op = opNumberIn(url);
    const title = op === null ? callsign : t('ota.map.title', { callsign, op });
    // The people are handed over here and the route carries only the value that comes back. The
    // grid preference matches the one for the small map, so both place people by the same rule.
    const focus = openOtaMapFocus(title, people, { preferGrid: true });
    router.push({ pathname: '/ota-map', params: { ota: focus } });
  };
}

function OpLinks({ op }: { readonly op: OtaHistoryOp }) {
  const t = useT();
  const router = useRouter();
  const { url } = op;
  // Null for a hosted op, which drops both links to a host. The callsign is encoded for the
  // station path because one such as K1ABC/P has a slash that would split it into two segments.
  const callsign = op.role === 'chased' ? op.host : null;
  return (
    <>
      {url !== null && <LinkCard label={shortHost(url)} onPress={() => void openExternal(withReferral(url))} />}
      {callsign !== null && (
        <>
          <LinkCard
            label={t('opDetail.stationPage', { callsign })}
            onPress={() => router.push(`/station/${encodeURIComponent(callsign)}`)}
          />
          <LinkCard
            label={t('opDetail.openAsHost', { callsign })}
            onPress={() => router.push({ pathname: '/ota-host/[callsign]', params: { callsign } })}
          />
        </>
      )}
    </>
  );
}

/**
 * A long label is cut to one line, which keeps the chevron in view. The pressed style comes last
 * so that it overrides the card's own look.
 */
function LinkCard({ label, onPress }: { readonly label: string; readonly onPress: () => void }) {
  const ota = useOtaStyles();
  const styles = useStyles();
  return (
    <Touchable
      role="link"
      scaleTo={1}
      style={({ pressed }) => [ota.card, styles.link, pressed && ota.outlinePressed]}
      onPress={onPress}
    >
      <Text numberOfLines={1} style={[ota.title, styles.linkText]}>
        {label}
      </Text>
      <IconChevron />
    </Touchable>
  );
}

/**
 * A minimum width of 0 lets the heading shrink below the width of its text beside the back button.
 */
const useStyles = makeStyles(() => ({
  titles: { flex: 1, minWidth: 0, gap: 1 },
  link: { flexDirection: 'row', alignItems: 'center' },
  linkText: { flex: 1 },
}));
