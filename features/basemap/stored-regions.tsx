/*
 * Shows the stored map files in a settings group that folds open, with a row and a delete button
 * for each. The list comes from the station's published value, so a deletion shows as soon as the
 * store has listed the files again. Deleting takes two presses, and the group keeps track of which
 * row has had its first.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { trackEvent } from '../../foundation/reports/analytics';
import type { OfflineRegion } from '../../native/map-regions/api';
import { useSnapshot } from '../../seam/use-snapshot';
import { formatBytes, GroupBody, SettingsGroup, SmallButton, useShared, useTheme } from '../../ui';
import { FoldingRow } from './folding-row';
import type { ManifestRegion } from './map-manifest';
import { parseStoredId } from './region-catalogue';

export function StoredRegions({ catalogue }: { readonly catalogue: readonly ManifestRegion[] }) {
  const t = useT();
  const { type } = useTheme();
  const stored = useSnapshot(useStation().mapRegions.stored);
  const [isOpen, setOpen] = useState(false);
  // One id for the whole group, so arming a row disarms the one that was armed before.
  const [armed, setArmed] = useState<string | null>(null);
  // While the files haven't been listed yet only the title and the introduction show. The words
  // that there are none need a list that is really empty.
  if (!stored || stored.length === 0) {
    return (
      <SettingsGroup title={t('offlineMaps.stored')} detail={t('offlineMaps.intro')}>
        {stored && (
          <GroupBody>
            <Text style={type.caption}>{t('offlineMaps.none')}</Text>
          </GroupBody>
        )}
      </SettingsGroup>
    );
  }

  const size = formatBytes(stored.reduce((sum, { bytes }) => sum + bytes, 0));
  return (
    <SettingsGroup detail={t('offlineMaps.intro')}>
      <FoldingRow
        title={t('offlineMaps.stored')}
        note={t('offlineMaps.stored.summary', { count: stored.length, size })}
        isOpen={isOpen}
        onPress={() => setOpen(!isOpen)}
      />
      {isOpen &&
        stored.map((region) => (
          <StoredRow
            key={region.id}
            region={region}
            catalogue={catalogue}
            isArmed={armed === region.id}
            onArm={setArmed}
          />
        ))}
    </SettingsGroup>
  );
}

interface StoredRowProps {
  readonly region: OfflineRegion;
  readonly catalogue: readonly ManifestRegion[];
  /** The next press deletes it. */
  readonly isArmed: boolean;
  readonly onArm: (id: string | null) => void;
}

function StoredRow({ region, catalogue, isArmed, onArm }: StoredRowProps) {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const { deleteRegion } = useStation().mapRegions;
  const { id, bytes, maxZoom } = region;
  const build = parseStoredId(id);
  // Found only when the file name ends in a day and the catalogue offers its region. Otherwise the
  // row falls back to the bare id and the zoom. A match also means that there is a build, whose
  // date is used below: 20270101 is shown as 2027-01-01.
  const known = build && catalogue.find((offered) => offered.id === build.base);
  const size = formatBytes(bytes);
  const deletes = t('offlineMaps.delete.a11y', { name: id });

  // The first press arms the row and stops there. The second disarms it and deletes, going by the
  // state the row was drawn with.
  function press() {
    onArm(isArmed ? null : id);
    if (!isArmed) return;
    trackEvent('offlineMaps', 'deleted');
    detached('offlineMaps.delete', deleteRegion(id));
  }

  return (
    <View style={shared.groupRow}>
      <View style={shared.rowText}>
        <Text style={type.bodyStrong}>{known ? known.name : id}</Text>
        <Text style={type.caption}>
          {known
            ? t('offlineMaps.stored.from', { size, date: build.date.replace(/(....)(..)(..)/, '$1-$2-$3') })
            : t('offlineMaps.region.note', { size, max: maxZoom })}
        </Text>
      </View>
      <SmallButton
        label={t(isArmed ? 'offlineMaps.delete.confirm' : 'offlineMaps.delete')}
        spoken={isArmed ? `${t('offlineMaps.delete.confirm')} ${deletes}` : deletes}
        tone={isArmed ? 'danger' : 'normal'}
        onPress={press}
      />
    </View>
  );
}
