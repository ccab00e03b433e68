/*
 * Lays out three columns for a wide window: the controls, one large picture, and either the
 * gallery or what is there for sending. The parent holds the choice of the picture: a tile, or the
 * button above the picture, calls `onShow`, and the new `shown` comes back as a prop. Null stands
 * for the live picture throughout. The picture in the middle is fitted to the measured room, so
 * its size follows the window and the shape of what is shown.
 */
import { type ReactNode, useCallback } from 'react';
import { Image, ScrollView, Text, View } from 'react-native';
import { useT } from '../../foundation/locale/i18n-provider';
import {
  LongList,
  makeStyles,
  SmallButton,
  space,
  Touchable,
  useClock,
  useFullBleed,
  useLaidOutSize,
  useTheme,
} from '../../ui';
import { EmptyGallery, GalleryHeading } from './gallery/gallery-tab';
import { PICTURE_GROUND, SstvPictureTile } from './gallery/picture-tile';
import type { SstvPicture } from './gallery/sstv-gallery';

/**
 * Width divided by height, so 5 wide to 4 high. It holds for the live picture, whatever its mode;
 * a received one brings its own shape.
 */
const LIVE_SHAPE = 1.25;

interface SstvWorkspaceProps {
  /** Stands at the left. */
  readonly controls: ReactNode;
  readonly live: ReactNode;
  /** The newest one first. */
  readonly pictures: readonly SstvPicture[];
  /**
   * Null while the live picture has the middle. Only a picture that is shown gets the bar above it
   * and opens in full when pressed.
   */
  readonly shown: SstvPicture | null;
  /** With null for the live picture. */
  readonly onShow: (picture: SstvPicture | null) => void;
  readonly onDetails: (picture: SstvPicture) => void;
  readonly onFullScreen: (picture: SstvPicture) => void;
  /** Takes the place of the gallery. */
  readonly send: ReactNode;
}

/** Everything at once, for the window of a computer: the radio, the picture, and the others that were received. */
export function SstvWorkspace(props: SstvWorkspaceProps) {
  // `send` wins over the gallery: as long as it holds something, the tiles aren't mounted.
  const { controls, live, pictures, shown, onShow, onDetails, onFullScreen, send } = props;
  const styles = useStyles();
  useFullBleed();
  return (
    <View style={styles.columns}>
      <ScrollView style={styles.controls} contentContainerStyle={styles.foot}>
        {controls}
      </ScrollView>
      <View style={styles.middle}>
        {shown && <ShownBar picture={shown} onLive={() => onShow(null)} onDetails={() => onDetails(shown)} />}
        <FittedBox shape={shown ? shown.width / Math.max(1, shown.height) : LIVE_SHAPE}>
          {shown ? <ShownPicture picture={shown} onPress={() => onFullScreen(shown)} /> : live}
        </FittedBox>
      </View>
      {send ? (
        <View style={styles.send}>{send}</View>
      ) : (
        <View style={styles.gallery}>
          <GalleryHeading count={pictures.length} />
          {pictures.length === 0 ? (
            <EmptyGallery />
          ) : (
            <Tiles pictures={pictures} shown={shown?.id ?? null} onShow={onShow} />
          )}
        </View>
      )}
    </View>
  );
}

interface TilesProps extends Pick<SstvWorkspaceProps, 'pictures' | 'onShow'> {
  readonly shown: string | null;
}

function Tiles({ pictures, shown, onShow }: TilesProps) {
  const styles = useStyles();
  // Stays the same function until the shown picture, the callback or the styles change. `shown`
  // has to be among these, or the mark would stay on the old tile.
  const draw = useCallback(
    (picture: SstvPicture) => {
      // Pressing the marked tile again passes null, which leads back to the live picture.
      const isShown = picture.id === shown;
      return (
        <View style={styles.tile}>
          <SstvPictureTile
            picture={picture}
            width="100%"
            shown={isShown}
            onPress={() => onShow(isShown ? null : picture)}
          />
        </View>
      );
    },
    [shown, onShow, styles],
  );
  return <LongList data={pictures} keyOf={idOf} renderRow={draw} rowHeight={210} contentStyle={styles.foot} />;
}

/**
 * Stands outside the component, so the list gets the same function on every render.
 */
function idOf({ id }: SstvPicture): string {
  return id;
}

interface ShownBarProps {
  readonly picture: SstvPicture;
  readonly onLive: () => void;
  readonly onDetails: () => void;
}

function ShownBar({ picture, onLive, onDetails }: ShownBarProps) {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { dateTime } = useClock();
  return (
    <View style={styles.bar}>
      <SmallButton label={t('sstv.workspace.live')} onPress={onLive} />
      <Text numberOfLines={2} style={[type.bodyStrong, styles.title]}>
        {`${picture.mode} · ${dateTime(picture.startedAt)}`}
      </Text>
      <SmallButton role="link" label={t('sstv.workspace.details')} onPress={onDetails} />
    </View>
  );
}

/** As large as its room and its shape let it be. */
function FittedBox({ shape, children }: { readonly shape: number; readonly children: ReactNode }) {
  const styles = useStyles();
  // There is no room before the first layout, so the width is 0 and the children are left out
  // until the box has been measured.
  const [room, measure] = useLaidOutSize();
  // The tighter side decides. For a shape of 1.25, a room of 800 by 500 gives min(800, 625) = 625
  // wide and 500 high, while a room of 400 by 500 gives 400 wide and 320 high. It is never below
  // 0.
  const width = room ? Math.max(0, Math.min(room.width, room.height * shape)) : 0;
  return (
    <View style={styles.room} onLayout={measure}>
      {width > 0 && <View style={{ width, height: width / shape }}>{children}</View>}
    </View>
  );
}

/**
 * Fills the fitted box with the ground colour and lays the image over its upper part, so a picture
 * that broke off keeps its full shape.
 */
function ShownPicture({ picture, onPress }: { readonly picture: SstvPicture; readonly onPress: () => void }) {
  const styles = useStyles();
  const t = useT();
  const { uri, lines, height } = picture;
  // The share of the height that was received, in percent: 64 lines of 256 give 25. Both numbers
  // count as at least 1, which avoids a division by zero and leaves a thin strip of a picture
  // without lines. The image is stretched to exactly this share.
  const received = (100 * Math.max(1, lines)) / Math.max(1, height);
  return (
    <Touchable role="button" aria-label={t('sstv.picture.title')} scaleTo={1} onPress={onPress} style={styles.shown}>
      <Image source={{ uri }} resizeMode="stretch" style={{ width: '100%', height: `${received}%` }} />
    </Touchable>
  );
}

/**
 * The `minWidth` and `minHeight` of 0 let a column or a title become smaller than its content;
 * otherwise a long title could push the buttons out of the bar.
 */
const useStyles = makeStyles(({ colors }) => ({
  columns: { flex: 1, flexDirection: 'row', minHeight: 0 },
  controls: { width: 320, flexGrow: 0 },
  foot: { paddingBottom: space[6] },
  // A picture that has become too wide is only measured once it has been drawn.
  middle: { flex: 1, minWidth: 0, gap: 10, paddingVertical: 10, paddingHorizontal: 6, overflow: 'hidden' },
  bar: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  title: { flex: 1, minWidth: 0, textAlign: 'center' },
  room: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  shown: { width: '100%', height: '100%', backgroundColor: PICTURE_GROUND },
  gallery: { width: 240 },
  tile: { paddingHorizontal: 18, paddingBottom: 14 },
  send: { width: 460, borderLeftWidth: 1, borderLeftColor: colors.divider },
}));
