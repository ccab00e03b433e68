/*
 * Shows a place on the map in up to three notations, each with a button to copy it, and offers
 * three things to do there. It does none of them itself: it only reports which one was picked, and
 * whoever renders it closes the sheet and does the work. The sheet has a fixed height, without the
 * bar on its grip.
 */
import { Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { CloseButton, CopyButton, IconChevron, makeStyles, Touchable, useTheme } from '../../../ui';
import { toGrid } from '../../grid/maidenhead';
import { toMgrs } from '../../grid/mgrs';
import { coordinates } from '../../location/place-texts';
import type { LngLat } from '../../map-drawing/map-geometry';
import { SheetGrip, SheetSurface } from './sheet-frame';

interface PlaceSheetProps {
  readonly at: LngLat;
  /**
   * "station" puts the own station here, while "position" and "object" are the kinds of beacon
   * that can be made for the place.
   */
  readonly onPick: (kind: 'station' | 'position' | 'object') => void;
  readonly onClose: () => void;
}

/** What can be done with a place on the map that was pressed long. */
export function PlaceSheet({ at: [longitude, latitude], onPick, onClose }: PlaceSheetProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The place comes with its longitude first, but these functions take the latitude first, so
  // swapping them would name another place. A notation that is null for this place gets no row.
  // The text itself serves as the key of its row, which works as long as the notations differ from
  // one another.
  const names = [coordinates(latitude, longitude), toGrid(latitude, longitude), toMgrs(latitude, longitude)];
  return (
    <SheetSurface label={t('map.place.title')} height="peek">
      <SheetGrip bar={false} />
      <View style={styles.header}>
        <View style={styles.words}>
          <Text role="heading" aria-level={2} style={type.navTitle}>
            {t('map.place.title')}
          </Text>
          {names.map(
            (name) =>
              name !== null && (
                <View key={name} style={styles.name}>
                  <Text selectable style={[type.packet, styles.nameText]}>
                    {name}
                  </Text>
                  <CopyButton text={name} />
                </View>
              ),
          )}
        </View>
        <CloseButton onPress={onClose} />
      </View>
      <PlaceAction
        title={t('map.place.station')}
        detail={t('map.place.stationDetail')}
        opensEditor={false}
        onPress={() => onPick('station')}
      />
      <PlaceAction
        title={t('map.place.beacon')}
        detail={t('map.place.beaconDetail')}
        onPress={() => onPick('position')}
      />
      <PlaceAction
        title={t('map.place.object')}
        detail={t('map.place.objectDetail')}
        onPress={() => onPick('object')}
      />
      <Text style={[type.caption, styles.caption]}>{t('map.place.caption')}</Text>
    </SheetSurface>
  );
}

interface PlaceActionProps {
  readonly title: string;
  readonly detail: string;
  /**
   * True when left out, as for the two beacons. It decides only whether the chevron is drawn, not
   * what a press does; setting the station's position passes false, since it leads to no other
   * screen.
   */
  readonly opensEditor?: boolean;
  readonly onPress: () => void;
}

/**
 * One row of the list, pressable over its whole width. The words take the room that is left, which
 * keeps the chevron at the far edge, and they may shrink below their natural width so that long
 * text wraps.
 */
function PlaceAction({ title, detail, opensEditor = true, onPress }: PlaceActionProps) {
  const styles = useStyles();
  const { type } = useTheme();
  return (
    <Touchable role="button" wash onPress={onPress} style={styles.action}>
      <View style={styles.words}>
        <Text style={type.bodyStrong}>{title}</Text>
        <Text style={type.caption}>{detail}</Text>
      </View>
      {opensEditor && <IconChevron />}
    </Touchable>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  header: { flexDirection: 'row', alignItems: 'flex-start', gap: 12, paddingHorizontal: 16, paddingVertical: 14 },
  words: { flex: 1, minWidth: 0 },
  name: { flexDirection: 'row', alignItems: 'center', gap: 10, minHeight: 32 },
  nameText: { flexShrink: 1, fontSize: 12.5 },
  action: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 16,
    paddingVertical: 12,
    borderTopWidth: 1,
    borderTopColor: colors.dividerSoft,
  },
  caption: {
    paddingHorizontal: 16,
    paddingTop: 10,
    paddingBottom: 16,
    borderTopWidth: 1,
    borderTopColor: colors.dividerSoft,
  },
}));
