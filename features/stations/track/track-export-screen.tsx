/*
 * Loads the full track of the station named in the route, shows how much there is, and lets the
 * user save or share it as GPX or KML. The points flow down from TrackExport: Amount describes
 * their summary, and Export builds a file from them when a button is pressed. Until they arrive,
 * Export gets an empty list, which keeps its buttons disabled. Results and failures end up in one
 * banner, which the next attempt clears.
 */
import { useLocalSearchParams } from 'expo-router';
import { useMemo, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { useT } from '../../../foundation/locale/i18n-provider';
import { trackEvent } from '../../../foundation/reports/analytics';
import { timeOfDay } from '../../../foundation/time/timing';
import type { TrackPoint } from '../../../storage';
import {
  ChoiceRow,
  formatBytes,
  routeParam,
  SectionHeading,
  SettingsPage,
  StatusBanner,
  useOneAction,
  useShared,
  useTheme,
  useUnits,
  WideButton,
} from '../../../ui';
import { useAnswer } from '../use-answer';
import type { TrackFormat } from './track-document';
import { canShareTrack, saveTrackToFolder, shareTrack } from './track-files';
import { summariseTrack, type TrackSummary } from './track-summary';
import { useTrackSpan } from './use-track-span';

/** Writes the track of a station into a file for other programs. */
export function TrackExportScreen() {
  const shared = useShared();
  const t = useT();
  const callsign = routeParam(useLocalSearchParams().callsign);
  // Keyed by callsign, so another station starts afresh and can't inherit the format or the banner
  // of the last one.
  return (
    <SettingsPage title={t('track.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <TrackExport key={callsign} callsign={callsign} />
      </ScrollView>
    </SettingsPage>
  );
}

function TrackExport({ callsign }: { readonly callsign: string }) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const stationTrackFull = useEngineValue((engine) => engine.stationTrackFull);
  const ask = () => stationTrackFull(callsign);
  // Null is treated below as still loading, and an empty array as a station with no reports. The
  // two must stay apart.
  const points = useAnswer<readonly TrackPoint[] | null>('track.load', ask, [callsign, stationTrackFull], null);
  // An empty array is truthy, so it still gets a summary, with a count of 0. Null passes through.
  const summary = useMemo(() => points && summariseTrack(points), [points]);
  return (
    <>
      <View style={shared.block}>
        <View>
          <Text style={type.callsignLarge}>{callsign}</Text>
          {summary ? <Amount {...summary} /> : <Text style={type.secondary}>{t('track.loading')}</Text>}
        </View>
      </View>
      <View style={shared.block}>
        <Text style={type.secondary}>{t('track.disclaimer')}</Text>
      </View>
      {summary && summary.segmentCount > 1 && (
        <View style={shared.block}>
          <Text style={type.secondary}>{t('track.segmentsExplain', { count: summary.segmentCount })}</Text>
        </View>
      )}
      <Export callsign={callsign} points={points ?? []} />
    </>
  );
}

function Amount(summary: TrackSummary) {
  const { type } = useTheme();
  const t = useT();
  const { distance } = useUnits();
  const span = useTrackSpan(summary);
  const { pointCount, segmentCount, metres } = summary;
  // Checked before the amounts are drawn, so a track without a time span gets one plain line
  // instead of zeros.
  if (span === null) return <Text style={type.secondary}>{t('track.noPoints')}</Text>;
  return (
    <>
      <Text style={type.secondary}>{`${t('track.points', { count: pointCount })} · ${span}`}</Text>
      <Text style={type.secondary}>
        {t('track.distance', { distance: distance(metres / 1000) })}
        {segmentCount > 1 && t('track.segments', { count: segmentCount })}
      </Text>
    </>
  );
}

interface Outcome {
  readonly tone: 'ok' | 'error';
  readonly title: string;
  readonly detail: string;
}

interface ExportProps {
  readonly callsign: string;
  readonly points: readonly TrackPoint[];
}

/**
 * Holds the chosen format and the last outcome. Saving and sharing share one busy state, so while
 * either runs both buttons are disabled.
 */
function Export({ callsign, points }: ExportProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { busy, run } = useOneAction<'save' | 'share'>();
  const [format, setFormat] = useState<TrackFormat>('gpx');
  const [outcome, setOutcome] = useState<Outcome | null>(null);

  const succeeded = (title: string, detail: string) => setOutcome({ tone: 'ok', title, detail });
  const failed = (title: string, detail: string) => setOutcome({ tone: 'error', title, detail });
  // A function, so the time is taken at the press and not when the screen was drawn.
  const request = () => ({ callsign, points, generatedAt: timeOfDay() });

  async function save() {
    const { document, result } = await saveTrackToFolder(format, request());
    // Backing out of the folder picker is neither a success nor a failure, so no banner appears.
    if (result.canceled) return;
    if (result.error !== null) return failed(t('track.writeFailed'), result.error);
    // The event carries the format and the number of points, but neither the callsign nor any
    // place.
    trackEvent('track', 'export_saved', format, document.pointCount);
    // The name reported by the save wins over the one asked for, so the banner shows what the file
    // is really called.
    const name = result.fileName ?? document.fileName;
    const size = formatBytes(result.bytes);
    if (result.downloaded) return succeeded(t('track.downloaded', { name }), size);
    succeeded(t('track.saved', { name }), `${result.folder ?? t('track.chosenFolder')} · ${size}`);
  }

  async function share() {
    const { document, result } = await shareTrack(format, request());
    // Renamed because shared already holds the styles in this component.
    const { shared: wasShared, downloaded, error, bytes } = result;
    if (error !== null) return failed(t('track.sendFailed'), error + t('track.sendFailed.detail'));
    // No error, yet nothing was sent or downloaded: stay silent and count no event.
    if (!wasShared && !downloaded) return;
    trackEvent('track', 'export_shared', format, document.pointCount);
    succeeded(t(downloaded ? 'track.downloaded' : 'track.sent', { name: document.fileName }), formatBytes(bytes));
  }

  // Clears the old banner first, so it can't be taken for the result of this attempt. Both workers
  // are async, so anything thrown while the document is built, such as for an invalid time,
  // arrives at this catch as a rejection and is shown.
  function start(action: 'save' | 'share', work: () => Promise<void>) {
    setOutcome(null);
    void run(action, () => work().catch((error: Error) => failed(t('packetLog.exportFailed'), error.message)));
  }

  // Covers loading as well as an empty track, since both arrive here as an empty list.
  const disabled = busy !== null || points.length === 0;
  return (
    <>
      <SectionHeading label={t('track.formatSection')} />
      <ChoiceRow
        title={t('track.format.title')}
        detail={t(`track.format.${format}.detail`)}
        value={format}
        options={FORMATS}
        onChange={setFormat}
      />
      <View style={shared.block}>
        <WideButton
          label={t('backup.saveToFolder')}
          busy={busy === 'save'}
          disabled={disabled}
          onPress={() => start('save', save)}
        />
        {canShareTrack(format) && (
          <WideButton
            label={t('backup.sendToApp')}
            busy={busy === 'share'}
            disabled={disabled}
            onPress={() => start('share', share)}
          />
        )}
      </View>
      {outcome && (
        <StatusBanner tone={outcome.tone} title={outcome.title} onClose={() => setOutcome(null)}>
          <Text style={type.caption}>{outcome.detail}</Text>
        </StatusBanner>
      )}
    </>
  );
}

/**
 * The const assertion keeps the values as the literals 'gpx' and 'kml', which setFormat needs. It
 * may stand below Export because it is read while rendering, after the module has loaded.
 */
const FORMATS = [
  { value: 'gpx', label: 'GPX' },
  { value: 'kml', label: 'KML' },
] as const;
