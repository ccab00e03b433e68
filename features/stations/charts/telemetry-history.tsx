/*
 * Shows the telemetry of one station as tiles, charts and a timeline of its bits. The history is
 * read for the chosen range, and HistoryFrame passes it on to Reported once there are samples.
 * From these and the station's definitions two hooks derive the analog channels and the digital
 * lanes worth showing. The caption closes with a note if names or equations are unknown.
 */
import { useMemo } from 'react';
import { ANALOG_CHANNELS, DIGITAL_CHANNELS } from '../../../core';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { TelemetryDefinitionSet } from '../../../storage';
import { useTheme } from '../../../ui';
import { BitTimeline } from './bit-timeline';
import { TELEMETRY_CHANNEL_COLORS } from './chart-colors';
import { HistoryCaption, HistoryFrame, UpdatedLine, useChartTime } from './history-frame';
import { SeriesChart } from './series-chart';
import { StatTile, StatTiles } from './stat-tile';
import {
  analogLabel,
  analogSeries,
  analogUnit,
  bitLabel,
  bitReported,
  bitSpans,
  channelIsPadding,
  type TelemetrySample,
  telemetrySamples,
  telemetryValue,
} from './telemetry-series';
import { type HistoryRead, useHistory } from './use-history';

/**
 * Limits the tiles alone; each channel in use still has its chart below.
 */
const MOST_TILES = 4;

/** What a station said about itself in the last hours or days: voltages, counters, switches. */
export function TelemetryHistory({ callsign }: { readonly callsign: string }) {
  const history = useHistory(callsign, telemetrySamples, true);
  // The title is missing while nothing is read, and also if the station never sent one.
  const subtitle = history.read?.definitions?.projectTitle;
  return (
    <HistoryFrame kind="telemetryHistory" callsign={callsign} history={history} subtitle={subtitle}>
      {(read) => <Reported read={read} />}
    </HistoryFrame>
  );
}

function Reported({ read }: { readonly read: HistoryRead<TelemetrySample> }) {
  const t = useT();
  const { samples, definitions, gaps, from, to } = read;
  const formatTime = useChartTime(read);
  const channels = useChannels(read);
  const lanes = useLanes(read);
  // There is a newest sample, because HistoryFrame doesn't call its children for an empty read.
  const newest = samples.at(-1)!;
  // A negative number means that the report has none to show.
  const { sequence } = newest.telemetry;
  const missing = missingDefinitions(definitions);
  // A tile shows the newest reading of its own channel, which may be older than the newest report
  // if that one left the channel out. It takes this reading for granted, so useChannels must not
  // let a channel without points through.
  return (
    <>
      {channels.length > 0 && (
        <>
          <StatTiles>
            {channels.slice(0, MOST_TILES).map(({ channel, title, unit, series }) => (
              <StatTile
                key={channel}
                label={title}
                value={`${telemetryValue(series[0].points.at(-1)!.value)} ${unit}`.trimEnd()}
              />
            ))}
          </StatTiles>
          <UpdatedLine
            kind="telemetryHistory"
            at={newest.at}
            also={sequence < 0 ? '' : t('telemetryHistory.updated.seq', { seq: sequence })}
          />
        </>
      )}
      {channels.map(({ channel, ...chart }) => (
        <SeriesChart key={channel} {...chart} {...{ from, to, gaps, formatTime }} formatValue={telemetryValue} />
      ))}
      {lanes.length > 0 && <BitTimeline {...{ lanes, from, to, gaps, formatTime }} />}
      <HistoryCaption kind="telemetryHistory" read={read} note={missing && t(missing)} />
    </>
  );
}

/** What the station never said, so that its readings are shown as they came. */
function missingDefinitions(definitions: TelemetryDefinitionSet | null) {
  // Missing names come first, even if the equations are missing too, so there is one note at most.
  // If both are known the result is false, and the caption adds nothing.
  if (!definitions || definitions.namesAt === null) return 'telemetryHistory.note.noDefs';
  return definitions.equationsAt === null && 'telemetryHistory.note.noEquations';
}

const range = (count: number) => Array.from({ length: count }, (_, index) => index);

/** The channels that the station uses. */
function useChannels({ samples, definitions }: HistoryRead<TelemetrySample>) {
  // The memo also keeps each series array the same object between renders, which spares the charts
  // from working out their scales again.
  const t = useT();
  // Colours go by the channel's number, so leaving one channel out doesn't change those of the
  // others.
  const colors = TELEMETRY_CHANNEL_COLORS[useTheme().scheme];
  // biome-ignore lint/correctness/useExhaustiveDependencies: names that the station didn't give are in the user's language
  return useMemo(
    () =>
      range(ANALOG_CHANNELS).flatMap((channel) => {
        const points = analogSeries(samples, channel, definitions);
        // An empty array makes flatMap drop the channel.
        if (channelIsPadding(points, channel, definitions)) return [];
        const title = analogLabel(channel, definitions);
        // As a tuple of one, its first element is known to exist, which the tiles make use of.
        const series = [{ label: title, color: colors[channel]!, points }] as const;
        return [{ channel, title, unit: analogUnit(channel, definitions), series }];
      }),
    [samples, definitions, colors, t],
  );
}

function useLanes({ samples, definitions }: HistoryRead<TelemetrySample>) {
  // A lane appears for each bit that was reported, even one that was off all the time, since that
  // is information too.
  const t = useT();
  // biome-ignore lint/correctness/useExhaustiveDependencies: names that the station didn't give are in the user's language
  return useMemo(
    () =>
      range(DIGITAL_CHANNELS)
        .filter((bit) => bitReported(samples, bit))
        .map((bit) => ({ bit, label: bitLabel(bit, definitions), spans: bitSpans(samples, bit) })),
    [samples, definitions, t],
  );
}
