/*
 * Shows the stored regions, those on offer and a way to import a map file of one's own. The
 * catalogue is loaded once here and handed to both lists, since the stored files are compared with
 * it too. Files, downloads and the last problem belong to the station's mapRegions; the import
 * reports its outcome there and reads the problem back as a snapshot. The command above the import
 * button is plain text to be run elsewhere.
 */
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useAsked, useStation } from '../../engine/use-station';
import { PUBLIC_PLANET_URL } from '../../foundation/build-settings';
import { detached } from '../../foundation/detached';
import { type Translate, useT } from '../../foundation/locale/i18n-provider';

import { importRegion, offlineRegionsAvailable, regionsLieOn } from '../../native/map-regions';
import { useSnapshot } from '../../seam/use-snapshot';
import {
  CopyButton,
  ForumLink,
  formatBytes,
  GroupBody,
  LearnMore,
  SettingsGroup,
  SettingsPage,
  useShared,
  useTheme,
  WideButton,
} from '../../ui';
import type { GeoBounds } from '../grid/maidenhead';
import { cachedManifest, type ManifestRegion, refreshManifest } from './map-manifest';
import { OfferedRegions } from './offered-regions';
import type { RegionProblem } from './region-store';
import { shownArea } from './shown-area';
import { StoredRegions } from './stored-regions';

/** Keeps whole regions of the map for where there is no network. */
export function OfflineMapsScreen() {
  const shared = useShared();
  const t = useT();
  const { listRegions } = useStation().mapRegions;
  const catalogue = useCatalogue();
  useAsked('offlineMaps.list', listRegions);
  return (
    <SettingsPage title={t('offlineMaps.title')}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <WhereTheyLie />
        <StoredRegions catalogue={catalogue} />
        {catalogue.length > 0 && <OfferedRegions catalogue={catalogue} />}
        <Import />
        <LearnMore slug="map" placement="settings-offline-maps" />
        <ForumLink place="map" />
      </ScrollView>
    </SettingsPage>
  );
}

/** What was on offer last time shows at once, and what is on offer now follows. */
function useCatalogue(): readonly ManifestRegion[] {
  const [catalogue, setCatalogue] = useState<readonly ManifestRegion[]>([]);
  useEffect(() => {
    // Both flags belong to one run of the effect and are shared by its callbacks. This one stops a
    // slow read of the cached manifest from replacing the list that the refresh has already
    // delivered.
    let isNewer = false;
    let isGone = false;
    async function read() {
      // Started before the cached manifest is read, so neither holds up the other. When the
      // back-end gives nothing usable, this resolves with the cached manifest as well.
      const refreshed = refreshManifest().then(({ regions }) => {
        isNewer = true;
        if (!isGone) setCatalogue(regions);
      });
      const { regions } = await cachedManifest();
      if (!isGone && !isNewer && regions.length > 0) setCatalogue(regions);
      // Awaited last so that a failure in the refresh reaches detached through this function.
      await refreshed;
    }
    detached('offlineMaps.catalogue', read());
    return () => {
      isGone = true;
    };
  }, []);
  return catalogue;
}

/**
 * Has three outcomes: an alert where regions can't be kept, a remark in a browser that can keep
 * them, and nothing elsewhere.
 */
function WhereTheyLie() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const inBrowser = regionsLieOn === 'browser';
  if (!offlineRegionsAvailable()) {
    return (
      <View role="alert" style={shared.errorBlock}>
        <Text style={type.secondary}>{t(inBrowser ? 'offlineMaps.web' : 'offlineMaps.noModule')}</Text>
      </View>
    );
  }
  if (!inBrowser) return null;
  return (
    <SettingsGroup>
      <GroupBody>
        <Text style={type.caption}>{t('offlineMaps.browser')}</Text>
      </GroupBody>
    </SettingsGroup>
  );
}

function Import() {
  const shared = useShared();
  const t = useT();
  const { problem, forgetProblem, noteImport } = useStation().mapRegions;
  const failed = useSnapshot(problem);
  const [busy, setBusy] = useState(false);

  async function onImport() {
    setBusy(true);
    try {
      // The browser lets a page ask for a file only while it answers a press, so nothing is waited for before.
      const [outcome] = await Promise.all([importRegion(), forgetProblem()]);
      // Comes after the old problem is forgotten, so that the forgetting can't wipe out a failure
      // from this import.
      await noteImport(outcome);
    } finally {
      // Frees the button after a failure too.
      setBusy(false);
    }
  }

  return (
    <SettingsGroup detail={t('offlineMaps.import.intro')}>
      <GroupBody>
        <CutCommand />
        <WideButton
          label={t('offlineMaps.import')}
          busy={busy}
          disabled={!offlineRegionsAvailable()}
          onPress={() => detached('offlineMaps.import', onImport())}
        />
        {failed && (
          <Text role="alert" style={shared.errorText}>
            {problemText(failed, t)}
          </Text>
        )}
      </GroupBody>
    </SettingsGroup>
  );
}

/** Makes a map file of what the map shows, or of the station's surroundings before a map was looked at. */
function CutCommand() {
  const { type } = useTheme();
  const { measured, home } = useSnapshot(useStation().location.place);
  const shown = useSnapshot(shownArea);
  // The area last shown on a map goes first, then the measured position, then the home one. With
  // none of them the command is still shown, with words in place of the numbers.
  const own = measured ?? home;
  const command = cutCommand(shown ?? (own && surroundings(own)));
  return (
    <>
      <Text selectable style={type.dataStrong}>
        {command}
      </Text>
      <CopyButton text={command} style={{ alignSelf: 'flex-start' }} />
    </>
  );
}

/** Some hundred kilometres across. */
function surroundings({ latitude, longitude }: { latitude: number; longitude: number }): GeoBounds {
  // Around 50° north and 8° east this gives 7.2 to 8.8 and 49.5 to 50.5, roughly 110 km each way.
  // Nearer the equator the same degrees of longitude are wider, up to about 180 km.
  return { west: longitude - 0.8, south: latitude - 0.5, east: longitude + 0.8, north: latitude + 0.5 };
}

/**
 * The order west, south, east, north is the one that the bbox option expects. Edges beyond 180 are
 * cut off and not wrapped round: a home at 179.7° east has its eastern edge at 180.5, which
 * becomes 180.00.
 */
function cutCommand(area: GeoBounds | null): string {
  const edges = area
    ? [area.west, area.south, area.east, area.north].map((edge) => Math.max(-180, Math.min(edge, 180)).toFixed(2))
    : ['WEST', 'SOUTH', 'EAST', 'NORTH'];
  return `pmtiles extract ${PUBLIC_PLANET_URL} region.pmtiles --bbox=${edges.join(',')}`;
}

/**
 * The sizes are read only for a lack of space, where the words also depend on whether a browser or
 * a computer is short of it. Reasons without a case of their own fall to the last branch, which
 * tells a failed import from a failed download. A missing detail becomes an empty string, so the
 * messages always have something to insert.
 */
function problemText({ way, failure }: RegionProblem, t: Translate): string {
  const detail = failure.detail ?? '';
  switch (failure.reason) {
    case 'space': {
      const room = { size: formatBytes(failure.needed), free: formatBytes(failure.free) };
      return t(regionsLieOn === 'browser' ? 'offlineMaps.space' : 'offlineMaps.space.computer', room);
    }
    case 'exists':
      return t('offlineMaps.import.exists', { name: detail });
    case 'invalid':
      return t('offlineMaps.import.invalid', { name: detail });
    default:
      return t(way === 'import' ? 'offlineMaps.import.failed' : 'offlineMaps.download.failed', { detail });
  }
}
