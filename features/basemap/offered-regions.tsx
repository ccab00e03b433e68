/*
 * Lists the regions on offer in foldable groups and starts or cancels their downloads. The outer
 * component owns the search text and the set of unfolded groups, and narrows the catalogue before
 * it is grouped and drawn. Progress and stored files are not kept here: they are read as snapshots
 * from the station, so a row changes when those do, not when its button is pressed.
 */
import { Fragment, useState } from 'react';
import { Text, TextInput, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { offlineRegionsAvailable } from '../../native/map-regions';
import { useSnapshot } from '../../seam/use-snapshot';
import {
  fonts,
  formatBytes,
  GroupBody,
  Meter,
  makeStyles,
  SettingsGroup,
  Touchable,
  useShared,
  useTheme,
} from '../../ui';
import { FoldingRow } from './folding-row';
import type { ManifestRegion } from './map-manifest';
import { type CatalogueGroup, catalogueFileId, groupCatalogue, isBuildOf, searchCatalogue } from './region-catalogue';

/** Fewer are found without searching. */
const LEAST_TO_SEARCH = 5;

/** The regions that can be downloaded. */
export function OfferedRegions({ catalogue }: { readonly catalogue: readonly ManifestRegion[] }) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const [query, setQuery] = useState('');
  // Kept by name up here and not in each group, so a group that a search hides and brings back is
  // as open as it was.
  const [open, setOpen] = useState<ReadonlySet<string>>(new Set());
  // Searching comes before grouping, so the count in a heading covers the matches and not the
  // whole group.
  const groups = groupCatalogue(searchCatalogue(catalogue, query));

  // Builds a new set each time, as React would ignore the same one changed in place. With A and B
  // open, toggling A leaves B, and toggling C gives A, B and C.
  function toggle(name: string) {
    const others = [...open].filter((other) => other !== name);
    setOpen(new Set(open.has(name) ? others : [...others, name]));
  }

  // The search field depends on the size of the whole catalogue, not on the matches, so it can't
  // vanish while someone types. A group without a name is always open, having no heading to press.
  // During a search the others are open too; pressing a heading then still changes the set, but it
  // shows only after the search is emptied.
  return (
    <SettingsGroup title={t('offlineMaps.get')}>
      {catalogue.length >= LEAST_TO_SEARCH && (
        <GroupBody>
          <TextInput
            value={query}
            onChangeText={setQuery}
            placeholder={t('offlineMaps.search')}
            aria-label={t('offlineMaps.search')}
            autoCapitalize="none"
            autoCorrect={false}
            style={[shared.input, styles.search]}
          />
        </GroupBody>
      )}
      {groups.map((group) => (
        <Group
          key={group.name}
          group={group}
          isOpen={group.name === '' || query.trim() !== '' || open.has(group.name)}
          onPress={() => toggle(group.name)}
        />
      ))}
      {groups.length === 0 && (
        <GroupBody>
          <Text style={type.caption}>{t('offlineMaps.search.none')}</Text>
        </GroupBody>
      )}
    </SettingsGroup>
  );
}

interface GroupProps {
  readonly group: CatalogueGroup;
  readonly isOpen: boolean;
  readonly onPress: () => void;
}

function Group({ group: { name, regions }, isOpen, onPress }: GroupProps) {
  const shared = useShared();
  const t = useT();
  const downloads = useSnapshot(useStation().mapRegions.downloads);
  // Being listed is what counts, so a download at 0 is active too. With two of five regions under
  // way the note speaks of 2, with none of 5.
  const active = regions.filter(({ id }) => id in downloads).length;
  const note =
    active > 0
      ? t('offlineMaps.group.active', { count: active })
      : t('offlineMaps.group.count', { count: regions.length });
  // Without a heading the first row gets no divider, as there is nothing above it to part from.
  // The fallback to null applies only to a region that isn't listed, so a progress of 0 stays 0
  // and shows its meter.
  return (
    <View>
      {name !== '' && <FoldingRow title={name} note={note} isActive={active > 0} isOpen={isOpen} onPress={onPress} />}
      {isOpen &&
        regions.map((region, index) => (
          <Fragment key={region.id}>
            {(index > 0 || name !== '') && <View style={shared.groupDivider} />}
            <OfferedRow region={region} arrived={downloads[region.id] ?? null} />
          </Fragment>
        ))}
    </View>
  );
}

interface OfferedRowProps {
  readonly region: ManifestRegion;
  /** From 0 to 1; null while it isn't being downloaded. */
  readonly arrived: number | null;
}

function OfferedRow({ region, arrived }: OfferedRowProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { stored, downloadRegion, cancelDownload } = useStation().mapRegions;
  // While there is no list of stored files the row behaves as if there were none.
  const files = useSnapshot(stored) ?? [];
  const { id, name, bytes } = region;
  const size = formatBytes(bytes);
  // This asks for the exact build on offer, the next line for a build of the same region. As the
  // exact one is checked first below, the second only decides between the words for updating and
  // for downloading.
  const isStored = files.some((file) => file.id === catalogueFileId(region));
  const isOlder = files.some((file) => isBuildOf(region, file.id));
  // A running download comes before everything else, so a region being updated shows its progress
  // and a way to cancel although an earlier file is stored. For 4096 bytes at 0.25 the text says
  // 1024 bytes and the meter 25 percent.
  return (
    <View style={shared.groupRow}>
      <View style={shared.rowText}>
        <Text style={type.bodyStrong}>{name}</Text>
        <Text style={type.caption}>
          {arrived === null
            ? t('offlineMaps.get.size', { size })
            : t('offlineMaps.get.progress', { done: formatBytes(Math.round(bytes * arrived)), size })}
        </Text>
        {arrived !== null && (
          <Meter role="progressbar" label={name} percent={Math.round(arrived * 100)} style={styles.progress} />
        )}
      </View>
      {arrived !== null ? (
        <RowButton
          label={t('offlineMaps.cancel')}
          name={name}
          isDanger
          onPress={() => detached('offlineMaps.cancel', cancelDownload(id))}
        />
      ) : isStored ? (
        <Text style={[type.bodyStrong, styles.stored]}>{t('offlineMaps.downloaded')}</Text>
      ) : (
        <RowButton
          label={t(isOlder ? 'offlineMaps.update' : 'offlineMaps.download')}
          name={name}
          disabled={!offlineRegionsAvailable()}
          onPress={() => detached('offlineMaps.download', downloadRegion(region))}
        />
      )}
    </View>
  );
}

interface RowButtonProps {
  readonly label: string;
  /** What it is for, which the row shows to those who see it. */
  readonly name: string;
  readonly isDanger?: boolean;
  readonly disabled?: boolean;
  readonly onPress: () => void;
}

function RowButton({ label, name, isDanger = false, disabled = false, onPress }: RowButtonProps) {
  const shared = useShared();
  const styles = useStyles();
  // Rows share the same few words, so the spoken label adds the region, as in 'DOWNLOAD Ohio'.
  return (
    <Touchable
      role="button"
      aria-label={`${label} ${name}`}
      disabled={disabled}
      onPress={onPress}
      style={[shared.smallButton, disabled && styles.dimmed]}
    >
      <Text style={[shared.smallButtonText, isDanger && styles.danger]}>{label}</Text>
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors, stateColors }) => ({
  search: { fontFamily: fonts.body },
  progress: { height: 4, marginTop: 6 },
  stored: { color: colors.brand700 },
  danger: { color: stateColors.failed },
  dimmed: { opacity: 0.45 },
}));
