/*
 * Shows the received pictures as one long list of day headings and rows of tiles, with chips that
 * narrow it to one group. The pictures yield the groups, the groups decide which key is valid, and
 * that key filters the pictures that become rows. The chosen key is the only state held here; the
 * rest is derived from it and the pictures. Opening a tile hands its picture and the key in force
 * to the caller.
 */
import { type ReactNode, useCallback, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { dayDividerLabel } from '../../../foundation/locale/format-time';
import { useT } from '../../../foundation/locale/i18n-provider';
import { ChipChoice, LongList, makeStyles, SectionHeading, useDesktop, useNow, useShared, useTheme } from '../../../ui';
import { type PictureRow, pictureRows } from './picture-rows';
import { SstvPictureTile } from './picture-tile';
import {
  ALL_PICTURES,
  galleryGroups,
  groupFromKey,
  groupKey,
  inGroup,
  type SstvGalleryGroup,
  type SstvPicture,
} from './sstv-gallery';

interface GalleryTabProps {
  readonly header: ReactNode;
  /** The newest one first. */
  readonly pictures: readonly SstvPicture[];
  /** With the key of the group in which it was found. */
  readonly onOpen: (picture: SstvPicture, group: string) => void;
}

/** Everything that was received, day by day. */
export function GalleryTab({ header, pictures, onOpen }: GalleryTabProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  // Held as a key and not as a group object, so it can be compared by value with the groups of a
  // later picture list.
  const [chosen, setChosen] = useState(groupKey(ALL_PICTURES));
  const groups = useMemo(() => galleryGroups(pictures), [pictures]);
  // A group that has lost its last picture is gone.
  const key = groups.some((group) => groupKey(group) === chosen) ? chosen : groupKey(ALL_PICTURES);
  // Depends on the checked key, not on the choice: when the chosen group disappears, the rows fall
  // back to all pictures. Filtering keeps the order given, newest first.
  const rows = useMemo(() => {
    const group = groupFromKey(key);
    return pictureRows(pictures.filter((picture) => inGroup(picture, group)));
  }, [pictures, key]);
  // Changes with the key, because each tile row passes that key on when a picture is opened.
  const drawRow = useCallback(
    (row: PictureRow) =>
      row.kind === 'day' ? <Day start={row.day} /> : <TileRow pictures={row.pictures} group={key} onOpen={onOpen} />,
    [key, onOpen],
  );

  // The empty notice sits in the header, since a list without rows would have nowhere else to draw
  // it.
  return (
    <LongList
      data={rows}
      keyOf={keyOf}
      renderRow={drawRow}
      rowHeight={130}
      style={shared.list}
      contentStyle={shared.listContent}
      header={
        <>
          {header}
          <GalleryHeading />
          {groups.length > 1 && (
            <View style={styles.groups}>
              <ChipChoice
                label={t('sstv.gallery.heading')}
                value={key}
                options={groups.map((group) => ({ value: groupKey(group), label: groupLabel(group, t) }))}
                onChange={setChosen}
              />
            </View>
          )}
          {rows.length === 0 && <EmptyGallery />}
        </>
      }
    />
  );
}

/**
 * Compares the count with undefined, so a count of 0 still shows as "(0)"; without one the label
 * stands alone.
 */
export function GalleryHeading({ count }: { readonly count?: number }) {
  const t = useT();
  const isComputer = useDesktop();
  const label = t('sstv.gallery.heading');
  return (
    <SectionHeading
      label={count === undefined ? label : `${label} (${count})`}
      info={{
        text: t(isComputer ? 'sstv.gallery.keep.computer' : 'sstv.gallery.keep'),
        placement: 'sstv.gallery',
        docs: 'sstv#received-pictures',
      }}
    />
  );
}

export function EmptyGallery() {
  const styles = useStyles();
  const t = useT();
  return <Text style={styles.empty}>{t('sstv.gallery.empty')}</Text>;
}

/**
 * A sender's name is shown as it is, untranslated. Any kind besides sender and iss gets the label
 * for all.
 */
function groupLabel(group: SstvGalleryGroup, t: ReturnType<typeof useT>): string {
  if (group.kind === 'sender') return group.sender;
  return t(group.kind === 'iss' ? 'sstv.group.iss' : 'sstv.group.all');
}

function keyOf({ key }: PictureRow): string {
  return key;
}

/**
 * Calls the clock hook here rather than in the tab, because the label depends on the current day.
 */
function Day({ start }: { readonly start: number }) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <View style={styles.day}>
      <Text role="heading" aria-level={3} style={type.sectionLabel}>
        {dayDividerLabel(start, useNow(true))}
      </Text>
    </View>
  );
}

interface TileRowProps extends Pick<GalleryTabProps, 'pictures' | 'onOpen'> {
  readonly group: string;
}

/** Up to three pictures side by side. */
export function TileRow({ pictures, group, onOpen }: TileRowProps) {
  const styles = useStyles();
  return (
    <View style={styles.row}>
      {pictures.map((picture) => (
        <SstvPictureTile key={picture.id} picture={picture} width="31%" onPress={() => onOpen(picture, group)} />
      ))}
    </View>
  );
}

/**
 * Gap and tile width belong together: 3 × 31% + 2 × 3.5% = 100%. A wider tile or gap would
 * overfill a row of three.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  groups: { paddingHorizontal: 18, paddingBottom: 6 },
  // The list measures its rows without their margins.
  day: { paddingHorizontal: 20, paddingTop: 10, paddingBottom: 8 },
  row: { flexDirection: 'row', columnGap: '3.5%', paddingHorizontal: 18, paddingBottom: 12 },
  empty: { ...type.secondary, color: colors.neutral700, paddingHorizontal: 20, paddingVertical: 12 },
}));
