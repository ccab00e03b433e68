/*
 * Fills the map's detail sheet for a station that was heard. StationSheet puts the symbol, the
 * callsign and the time of the last report in the header, usePeek composes the line for the closed
 * sheet, and StationDetails makes up the open part. The sheet's height and the selected point
 * belong to the caller and are only passed through. Actions that lead to another page close the
 * sheet first, while a request from the details to see the map only lowers it to the peek.
 */
import { type Href, useRouter } from 'expo-router';
import { useEngineValue } from '../../../engine/use-engine';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { conversationRoute } from '../../../messaging/thread-routes';
import { type Station, stationProvenance, type TrackPoint } from '../../../storage';
import {
  ActionIcon,
  Callsign,
  IconCoverage,
  IconHeard,
  IconMessages,
  SymbolGlyph,
  useNow,
  useUnits,
} from '../../../ui';
import { coordinates } from '../../location/place-texts';
import { deviceLabel, stationDevice } from '../../stations/device-label';
import { useRange } from '../../stations/page/range';
import { StationDetails } from '../../stations/page/station-details';
import { DetailSheet, type SheetControls } from './sheet-frame';

/** A route that is no longer than this leads nowhere else. */
const SHORTEST_ROUTE_KM = 0.1;

/**
 * The keys are also the permitted values of coverageAction, whose type is derived from them, so a
 * new action needs nothing more than a line here.
 */
const COVERAGE_LABELS = {
  show: 'map.showCoverage',
  mine: 'map.coverageOption.mine.note',
  everyone: 'map.showCoverage.off',
  hide: 'map.showCoverage.hide',
} as const;

interface StationSheetProps extends SheetControls {
  readonly station: Station;
  /** Shows where the station's repeater reaches; null where the map can't. */
  readonly onShowCoverage?: ((callsign: string) => void) | null;
  readonly coverageAction?: keyof typeof COVERAGE_LABELS;
  readonly selectedPoint: TrackPoint | null;
  readonly onSelectPoint: (point: TrackPoint | null) => void;
  /** Why the selected report's route isn't drawn. */
  readonly routeNote?: string | null;
  readonly showPoint: number;
  /**
   * Appears in the peek text only; null, or a distance under SHORTEST_ROUTE_KM, leaves it out.
   */
  readonly longestRouteKm?: number | null;
}

export function StationSheet({
  station,
  onShowCoverage = null,
  coverageAction = 'show',
  selectedPoint,
  onSelectPoint,
  routeNote = null,
  showPoint,
  longestRouteKm = null,
  ...controls
}: StationSheetProps) {
  const t = useT();
  const router = useRouter();
  const now = useNow(true);
  // May be null; the caption then gets an empty text in place of the range, so no separator is
  // left hanging after the age.
  const range = useRange(station);
  const groupSsids = useEngineValue(({ config }) => config.groupStationSsids);
  const { callsign, symbol, lastHeardAt } = station;

  // Closes the sheet before the new page is pushed, so that it isn't left open on the map behind
  // that page.
  function open(href: Href) {
    controls.onClose();
    router.push(href);
  }

  return (
    <DetailSheet
      {...controls}
      label={callsign}
      symbol={<SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={26} spoken />}
      title={<Callsign value={callsign} size={17} provenance={stationProvenance(station)} link />}
      caption={t('station.heard', {
        age: relativeAgePhrase(lastHeardAt, now),
        range: range === null ? '' : ` · ${range}`,
      })}
      actions={
        <>
          <ActionIcon
            size={34}
            label={t('station.message', { callsign })}
            onPress={() => open(conversationRoute(callsign, groupSsids) as Href)}
          >
            <IconMessages />
          </ActionIcon>
          {onShowCoverage && (
            <ActionIcon
              size={34}
              label={t(COVERAGE_LABELS[coverageAction], { name: callsign })}
              onPress={() => {
                // Doesn't go through open: no page is pushed here, and the sheet only has to get
                // out of the way once the coverage has been asked for.
                onShowCoverage(callsign);
                controls.onClose();
              }}
            >
              <IconCoverage />
            </ActionIcon>
          )}
          <ActionIcon
            size={34}
            label={t('map.fullDetails', { name: callsign })}
            onPress={() => open(`/station/${encodeURIComponent(callsign)}` as Href)}
          >
            <IconHeard />
          </ActionIcon>
        </>
      }
      peek={usePeek(station, longestRouteKm)}
    >
      <StationDetails
        callsign={callsign}
        inMap
        selectedPoint={selectedPoint}
        onSelectPoint={onSelectPoint}
        routeNote={routeNote}
        showPoint={showPoint}
        onOpenMap={() => controls.onHeightChange('peek')}
      />
    </DetailSheet>
  );
}

/**
 * A hook, although it is called in the middle of the sheet's markup: that call must stay
 * unconditional, or the order of hooks would change between renders.
 */
function usePeek(station: Station, longestRouteKm: number | null): string {
  const t = useT();
  const { distance } = useUnits();
  const lookupDevice = useEngineValue((engine) => engine.lookupDevice);
  const lookupMicEDevice = useEngineValue((engine) => engine.lookupMicEDevice);
  const { latitude, longitude, packetCount } = station;
  // A part that doesn't apply becomes false or an empty value instead of being skipped here. The
  // position needs both coordinates, and 0 counts as one. A longest route of 0.05 km is below the
  // limit of 0.1 and is dropped, one of 0.1 km is shown.
  const parts = [
    deviceLabel(stationDevice(station, { lookupDevice, lookupMicEDevice }).info),
    latitude !== null && longitude !== null && coordinates(latitude, longitude, 4),
    t('map.sheet.packets', { count: packetCount }),
    longestRouteKm !== null &&
      longestRouteKm >= SHORTEST_ROUTE_KM &&
      t('map.route.longest', { distance: distance(longestRouteKm) }),
  ];
  // Filtering before joining keeps separators from doubling: with no device, no position and no
  // route, the text is the packet count alone.
  return parts.filter((part) => !!part).join(' · ');
}
