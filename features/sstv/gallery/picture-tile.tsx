/*
 * Draws one picture of the gallery as a tile that can be pressed, captioned with its mode, time
 * and state. The hook that words the state and the ground colour also serve the screen with the
 * large picture, so both show the same. Nothing is stored here; the texts are worked out anew at
 * each render.
 */
import { type DimensionValue, Image, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { timeOfDay } from '../../../foundation/time/timing';
import { makeStyles, radius, Touchable, useClock } from '../../../ui';
import { daysLeft, type SstvPicture } from './sstv-gallery';

/** The ground under every picture, which shows where lines are missing, and what is written on it. */
export const PICTURE_GROUND = '#000000';
export const PICTURE_INK = '#b8b4b1';

interface SstvPictureTileProps {
  readonly picture: SstvPicture;
  readonly width: DimensionValue;
  /** It stands large beside its tile. */
  readonly shown?: boolean;
  readonly onPress: () => void;
}

export function SstvPictureTile({ picture, width, shown = false, onPress }: SstvPictureTileProps) {
  const styles = useStyles();
  const { clock } = useClock();
  const stateOf = usePictureState();
  const { uri, mode, startedAt, lines, height } = picture;
  // In percent of the tile's height: 128 of 256 lines give 50, and the ground shows in the lower
  // half. The floors of 1 keep a thin strip when there are no lines and prevent a division by
  // zero.
  const received = (100 * Math.max(1, lines)) / Math.max(1, height);
  const time = clock(startedAt);
  return (
    <Touchable
      role="button"
      aria-label={`${mode}, ${time}`}
      aria-current={shown || undefined}
      onPress={onPress}
      style={[styles.tile, { width }]}
    >
      <View style={[styles.picture, shown && styles.shown]}>
        <Image source={{ uri }} resizeMode="cover" style={{ width: '100%', height: `${received}%` }} />
      </View>
      <Text numberOfLines={1} style={styles.caption}>{`${mode} · ${time}`}</Text>
      <Text style={styles.state}>{stateOf(picture)}</Text>
    </Touchable>
  );
}

/** Whether a picture is saved, or how long it stays. */
export function usePictureState(): (picture: SstvPicture) => string {
  const t = useT();
  // Read once per render and used for each picture the returned function is given. `daysLeft`
  // rounds up, so half a day still counts as 1.
  const now = timeOfDay();
  return (picture) =>
    picture.savedAt === undefined
      ? t('sstv.picture.clears', { count: daysLeft(picture, now) })
      : t('sstv.picture.saved');
}

const useStyles = makeStyles(({ colors, type }) => ({
  tile: { gap: 2, borderRadius: radius.chip + 2 },
  picture: {
    width: '100%',
    aspectRatio: 1.25,
    marginBottom: 3,
    borderRadius: radius.chip + 2,
    overflow: 'hidden',
    backgroundColor: PICTURE_GROUND,
  },
  shown: { borderWidth: 3, borderColor: colors.brand500 },
  caption: type.caption,
  state: { ...type.caption, fontSize: 10.5, lineHeight: 14, color: colors.neutral700 },
}));
