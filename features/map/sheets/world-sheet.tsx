/*
 * Fills the map's detail sheet for a point that is known from the world data. The header and the
 * caption come from the point itself, so they don't wait for the detail that is looked up by its
 * id; that detail only adds the comment to the peek text. The name and the action both lead to the
 * same page through openPage.
 */
import { type Href, useRouter } from 'expo-router';
import { relativeAgePhrase } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { WorldPoint } from '../../../storage';
import { ActionIcon, Callsign, IconHeard, SymbolGlyph, useNow } from '../../../ui';
import { coordinates } from '../../location/place-texts';
import { WorldStationDetails } from '../../stations/page/world-station-details';
import { useWorldDetail } from '../../world/use-world-station';
import { worldName, worldSymbol } from '../../world/world-names';
import { useWorld } from '../../world/world-provider';
import { DetailSheet, type SheetControls } from './sheet-frame';

/** What the back-end knows of a station or object that was not heard here. */
export function WorldSheet({ point, ...controls }: SheetControls & { readonly point: WorldPoint }) {
  const t = useT();
  const router = useRouter();
  const now = useNow(true);
  // Compared with false in the peek text below, so the note about cached data appears only when
  // the state is known to be offline, not while it is undecided.
  const { online } = useWorld();
  const { id, object, latitude, longitude, reportedAt } = point;
  // A missing comment and one of nothing but spaces both end up falsy, and the peek text then
  // falls back to the coordinates.
  const comment = useWorldDetail(id)?.detail.station.comment?.trim();
  const name = worldName(id);
  const symbol = worldSymbol(point.symbol);
  const age = relativeAgePhrase(reportedAt, now);

  // Closes the sheet before leaving the map. The id is encoded so that it stays a single segment
  // of the path: a slash in it becomes %2F.
  function openPage() {
    controls.onClose();
    router.push(`/world/${encodeURIComponent(id)}` as Href);
  }

  return (
    <DetailSheet
      {...controls}
      label={name}
      symbol={<SymbolGlyph table={symbol?.table} code={symbol?.code ?? ''} size={26} spoken />}
      title={<Callsign value={name} size={17} link onOpen={openPage} />}
      caption={t(object ? 'world.sheet.objectCaption' : 'world.sheet.caption', { age })}
      actions={
        <ActionIcon size={34} label={t('map.fullDetails', { name })} onPress={openPage}>
          <IconHeard />
        </ActionIcon>
      }
      peek={
        (comment || coordinates(latitude, longitude, 4)) + (online === false ? ` · ${t('world.sheet.cached')}` : '')
      }
      peekLines={2}
    >
      <WorldStationDetails id={id} onLeave={controls.onClose} />
    </DetailSheet>
  );
}
