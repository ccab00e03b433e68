/*
 * Shows one reported object, looked up by the name in the route, with one tab for an overview and
 * one for its raw packets. The object comes live from the stations value, so new reports redraw
 * the page, and a name that isn't found gets a short notice instead. What the object itself
 * doesn't carry, its path, place name and packets, is fetched by hooks that fill in later. Its
 * lastHeardAt makes the path and the packets be looked up again when a newer report arrives.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { type ReactNode, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { decodeWireText, utf8Encode } from '../../../core';
import { useEngineValue, usePackets, useStationsValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { type AprsObject, type StoredPacket, stationProvenance } from '../../../storage';
import {
  BackButton,
  goBack,
  makeStyles,
  ProvenanceBadge,
  routeParam,
  SymbolGlyph,
  symbolLabel,
  useNow,
  useShared,
  useTheme,
  useUnits,
} from '../../../ui';
import { mgrsOf } from '../../grid/mgrs';
import { usePlaceName } from '../../grid/place-name';
import { movingText, positionText } from '../../location/place-texts';
import { Fact, Facts } from '../facts';
import { useAnswer } from '../use-answer';
import { WideAction } from '../wide-action';
import { ExternalLookupChips } from './lookup-chips';
import { useObjectPath } from './object-path';
import { useRange } from './range';
import { RawPacketList } from './raw-packet-list';
import { NO_TAB_FACTS, type StationTab, stationTabs } from './station-tabs';
import { StationTabs } from './tab-strip';

/** Something that a station reports for others: a net, a repeater, a hazard. */
export function ObjectScreen() {
  const name = routeParam(useLocalSearchParams().name);
  // The key makes another name a new page, so the chosen tab and the path of the previous object
  // don't carry over.
  return <ObjectPage key={name} name={name} />;
}

function ObjectPage({ name }: { readonly name: string }) {
  const styles = useStyles();
  const t = useT();
  // Names are compared exactly, capitals included. Nothing found becomes null, also when an object
  // goes from the list while its page is open.
  const object = useStationsValue(({ objects }) => objects.find((other) => other.name === name) ?? null);
  if (object) {
    // The title is a general one here because the name stands in large letters below; the notice
    // for an unknown object has the name as its title.
    return (
      <Page title={t('object.title')}>
        <HeardObject object={object} />
      </Page>
    );
  }
  return (
    <Page title={name}>
      <Text style={styles.notFound}>{t('object.notFound', { name })}</Text>
    </Page>
  );
}

function Page({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  const shared = useShared();
  const { type } = useTheme();
  // The screen draws its own header, so it has to keep clear of the status bar itself.
  const insets = useSafeAreaInsets();
  return (
    <View style={[shared.screen, { paddingTop: insets.top }]}>
      <View style={shared.paneHeader}>
        <BackButton onPress={goBack} />
        <Text role="heading" aria-level={1} numberOfLines={1} style={type.navTitle}>
          {title}
        </Text>
      </View>
      {children}
    </View>
  );
}

/**
 * The same for every object, so it is worked out once: the tabs that remain when there are no
 * facts that would call for more.
 */
const TABS = stationTabs(NO_TAB_FACTS);

function HeardObject({ object }: { readonly object: AprsObject }) {
  const styles = useStyles();
  const shared = useShared();
  const [tab, setTab] = useState<StationTab>('overview');
  // The key on the scroll view builds it anew for each tab, so that a tab starts at the top and
  // not where the other one was left. Any tab but the raw one shows the overview.
  return (
    <>
      <StationTabs tabs={TABS} current={tab} onSelect={setTab} />
      <ScrollView key={tab} style={shared.list} contentContainerStyle={[shared.listContent, styles.content]}>
        {tab === 'raw' ? <RawTab object={object} /> : <OverviewTab object={object} />}
      </ScrollView>
    </>
  );
}

function OverviewTab({ object }: { readonly object: AprsObject }) {
  const styles = useStyles();
  const { name, comment } = object;
  // A comment of nothing but blanks is left out, yet one with text is shown untrimmed.
  return (
    <View>
      <Identity object={object} />
      <ExternalLookupChips target={name} kind="object" />
      {comment?.trim() ? (
        <Text selectable style={styles.comment}>
          {comment}
        </Text>
      ) : null}
      <ObjectFacts object={object} />
    </View>
  );
}

function Identity({ object }: { readonly object: AprsObject }) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // Ages are phrased against this time, so the text can grow older without a new report.
  const now = useNow(true);
  const range = useRange(object);
  const { name, symbol, lastHeardAt } = object;
  // The range is joined with its own separator, and a null range leaves nothing, so no dot dangles
  // after the age. An object without a symbol still gets a glyph, with an empty code.
  return (
    <View style={styles.identity}>
      <SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={30} />
      <View style={styles.titles}>
        <View style={styles.name}>
          <Text selectable style={type.callsignLarge}>
            {name}
          </Text>
          <ProvenanceBadge value={stationProvenance(object)} />
        </View>
        <Text style={type.caption}>
          {t('station.heard', { age: relativeAgePhrase(lastHeardAt, now), range: range === null ? '' : ` · ${range}` })}
        </Text>
      </View>
    </View>
  );
}

function ObjectFacts({ object }: { readonly object: AprsObject }) {
  const t = useT();
  const router = useRouter();
  const units = useUnits();
  const now = useNow(true);
  // Has three kinds of answer that the row below must keep apart: undefined while looking shows
  // "…", null means that no report is kept, and an empty path means that it was heard directly. A
  // plain test for truth would merge them.
  const path = useObjectPath(object);
  const location = usePlaceName(object);
  const { owner, symbol, latitude, longitude, ambiguity, firstHeardAt, lastHeardAt, packetCount } = object;
  // Null when there is no grid reference to give; the row is then left out, as it is for the place
  // name and the movement.
  const mgrs = mgrsOf(latitude, longitude, ambiguity);
  const moving = movingText(object, units, t);
  // The owner is a station, so its row leads to that station's page. Its callsign is encoded
  // because it becomes one piece of the path.
  return (
    <Facts>
      <Fact
        label={t('object.row.placedBy')}
        value={owner}
        onPress={() => router.push(`/station/${encodeURIComponent(owner)}`)}
      />
      <Fact
        label={t('station.row.path')}
        value={
          path === undefined ? '…' : path === null ? t('object.row.path.none') : path || t('station.row.path.direct')
        }
      />
      {symbol && <Fact label={t('station.row.symbol')} value={symbolLabel(symbol.table, symbol.code)} />}
      {location !== null && <Fact label={t('station.row.location')} value={location} />}
      <Fact label={t('station.row.position')} value={positionText({ latitude, longitude, ambiguity: null }, t)} />
      {mgrs !== null && <Fact label={t('station.row.mgrs')} value={mgrs} />}
      {moving !== null && <Fact label={t('station.row.moving')} value={moving} />}
      <Fact label={t('station.row.firstHeard')} value={relativeAgePhrase(firstHeardAt, now)} />
      <Fact label={t('object.row.lastHeard')} value={relativeAgePhrase(lastHeardAt, now)} />
      <Fact label={t('object.row.reports')} value={String(packetCount)} />
    </Facts>
  );
}

function RawTab({ object }: { readonly object: AprsObject }) {
  const t = useT();
  const router = useRouter();
  const packets = useObjectPackets(object);
  const { name } = object;
  // The list is short on purpose; the button opens the whole packet log with the object's name as
  // the search.
  return (
    <View>
      <RawPacketList packets={packets} caption={t('object.recentPackets')} />
      <WideAction
        label={t('object.allPackets', { name })}
        onPress={() => router.push({ pathname: '/packet-log', params: { q: name } })}
      />
    </View>
  );
}

/**
 * Limits both the stored packets and those in memory, so the list keeps its length when one
 * replaces the other.
 */
const PACKETS_LISTED = 12;

/** The newest packets in which the owner names the object. */
function useObjectPackets({ name, owner, lastHeardAt }: AprsObject): readonly StoredPacket[] {
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const { packets } = usePackets();
  const ask = () => listPackets({ source: owner, rawContains: utf8Encode(name), limit: PACKETS_LISTED });
  // Asked again when lastHeardAt changes, which is how a new report gets into the list.
  const stored = useAnswer('object.packets', ask, [name, owner, lastHeardAt, listPackets], null);
  // The same match done the other way round: here the packet is decoded and the name left as it
  // is.
  const namesIt = ({ source, raw }: StoredPacket) => source === owner && decodeWireText(raw).includes(name);
  // Packets in memory bridge the time until the store has answered. An empty answer counts as one,
  // so it isn't replaced by them.
  return stored ?? packets.filter(namesIt).slice(0, PACKETS_LISTED);
}

/**
 * The titles may shrink below the width of their text, which keeps a long name from pushing the
 * row past the edge.
 */
const useStyles = makeStyles(({ type }) => ({
  notFound: { ...type.body, paddingHorizontal: 20, paddingTop: 8 },
  content: { paddingTop: 14 },
  identity: { flexDirection: 'row', alignItems: 'center', gap: 12, marginHorizontal: 20, marginBottom: 14 },
  titles: { flex: 1, minWidth: 0, gap: 2 },
  name: { flexDirection: 'row', alignItems: 'center', gap: 8 },
  comment: { ...type.message, marginHorizontal: 20, marginBottom: 12, fontStyle: 'italic' },
}));
