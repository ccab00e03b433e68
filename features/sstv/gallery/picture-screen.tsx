/*
 * Shows one picture of a gallery group at a time, with its facts, sender and sound, and lets the
 * reader page to its neighbours. The screen holds the id and place of the picture shown and
 * settles them against the live gallery at each render; swipes and turn buttons only report a page
 * number upward. Notes on what came of an action live one level below, tied to a picture's id.
 * Saving, sending and deleting name the picture by its id, while sharing works on its file.
 */
import { useLocalSearchParams, useRouter } from 'expo-router';
import { useEffect, useState } from 'react';
import { Image, ScrollView, Text, useWindowDimensions, View } from 'react-native';
import { useAsked, useStation } from '../../../engine/use-station';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { canSendSstv } from '../../../links/sound/sstv';
import {
  confirmDialog,
  goBack,
  IconBack,
  IconDownload,
  IconSend,
  IconShare,
  IconTrash,
  makeStyles,
  onComputer,
  Pager,
  radius,
  routeParam,
  SettingsPage,
  Touchable,
  useClock,
  useDesktop,
  useLaidOutSize,
  useShared,
  useTheme,
} from '../../../ui';
import { BarButton } from '../bar-button';
import { SenderInput } from '../sender-input';
import { SSTV_DEFAULT_ALBUM } from '../sstv-modes';
import { useSstv } from '../use-sstv';
import { EmptyGallery } from './gallery-tab';
import { PICTURE_GROUND, usePictureState } from './picture-tile';
import { RecordingPlayer } from './recording-player';
import { canShare, PNG, shareFile } from './share-file';
import { groupFromKey, inGroup, photoName, type SstvPicture } from './sstv-gallery';

/** One picture with everything that is known of it. The others of its group lie beside it. */
export function SstvPictureScreen() {
  const t = useT();
  const { sstv } = useStation();
  const params = useLocalSearchParams();
  const group = groupFromKey(routeParam(params.group));
  // Below 0 while none has been shown yet.
  const [shown, setShown] = useState({ id: routeParam(params.id), index: -1 });
  // One whose sender is being changed stays until another one shows.
  const isKept = ({ id }: SstvPicture) => shown.index >= 0 && id === shown.id;
  // An arrival, a deletion or a changed sender alters this list. While the index is still -1
  // nothing counts as kept, so an id from outside the group opens the group's first picture
  // instead.
  const pictures = useSstv().pictures.filter((picture) => inGroup(picture, group) || isKept(picture));
  const found = pictures.findIndex(({ id }) => id === shown.id);
  // The next one moves up to the place of a picture that is gone.
  const index = found < 0 ? Math.max(0, Math.min(shown.index, pictures.length - 1)) : found;
  // `page` must be a place in the present list, as it is read unchecked.
  const show = (page: number) => setShown({ id: pictures[page]!.id, index: page });
  // Setting state while rendering makes React render again at once, and the condition ends that
  // when id and index agree with the list. Deleting place 2 of five gives min(2, 3) = 2, the
  // picture that moved up; deleting place 4 gives min(4, 3) = 3. A new picture in front moves the
  // index from 0 to 1 and keeps the id.
  if (pictures.length > 0 && (found < 0 || index !== shown.index)) show(index);
  useAsked('sstv.gallery', sstv.loadGallery);
  // The cleanup stops the sound when the screen is left. Turning a page does not run it.
  useEffect(() => () => detached('sstv.stopPlayback', sstv.stopPlayback()), [sstv]);
  return (
    <SettingsPage title={t('sstv.picture.title')}>
      {pictures.length === 0 ? <EmptyGallery /> : <Pictures pictures={pictures} index={index} onShow={show} />}
    </SettingsPage>
  );
}

/**
 * `pictures` must not be empty and `index` must lie within it, since places in the list are read
 * unchecked.
 */
interface PicturesProps {
  readonly pictures: readonly SstvPicture[];
  readonly index: number;
  readonly onShow: (index: number) => void;
}

function Pictures({ pictures, index, onShow }: PicturesProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const { sstv } = useStation();
  const stateOf = usePictureState();
  const { dateTime } = useClock();
  const picture = pictures[index]!;
  const { id, recording, mode, startedAt, sender = '' } = picture;
  const [note, setNote] = useState<{ readonly id: string; readonly text: string } | null>(null);
  // Holds the id of the picture that the action began on, so a result that arrives after a turn
  // isn't shown under another picture.
  const tell = (text: string) => setNote({ id, text });
  // Clearing the note keeps it from coming back when the reader returns to its picture.
  const turn = (page: number) => {
    setNote(null);
    onShow(page);
  };
  // Either side may be missing; without both the text is empty and its line is left out.
  const cw = [picture.cwBefore, picture.cwAfter].filter(Boolean).join(' · ');
  return (
    <View style={shared.list}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent} keyboardShouldPersistTaps="handled">
        <PicturePager pictures={pictures} index={index} onShow={turn} />
        <View style={[shared.block, styles.facts]}>
          <View>
            <Text style={type.bodyStrong}>{`${mode} · ${dateTime(startedAt)}`}</Text>
            <Text style={type.secondary}>{factsOf(picture, `${index + 1} / ${pictures.length}`, t)}</Text>
            <Text style={type.secondary}>{stateOf(picture)}</Text>
          </View>
          {note?.id === id && (
            <Text role="status" style={type.secondary}>
              {note.text}
            </Text>
          )}
          <View>
            <SenderInput
              key={id}
              stored={sender}
              onChange={(text) => detached('sstv.sender', sstv.setPictureSender(id, text))}
            />
            {cw !== '' && <Text style={[type.caption, styles.cw]}>{t('sstv.picture.cwId', { text: cw })}</Text>}
          </View>
          {recording && <RecordingPlayer key={`${id} sound`} picture={picture} recording={recording} onNote={tell} />}
        </View>
      </ScrollView>
      <Actions picture={picture} isLast={pictures.length === 1} onNote={tell} />
    </View>
  );
}

/**
 * Conditions that fail leave false or undefined in the list, and the filter drops them before
 * joining. A complete picture outside a pass keeps just its lines and its place, such as "3 / 12".
 */
function factsOf({ lines, height, finish, iss }: SstvPicture, place: string, t: ReturnType<typeof useT>): string {
  const facts = [
    t('sstv.picture.lines', { lines, height }),
    finish === 'signal_lost' && t('sstv.picture.signalLost'),
    finish === 'interrupted' && t('sstv.picture.stopped'),
    iss && t('sstv.picture.iss', { degrees: Math.round(iss.maxElevation) }),
    place,
  ];
  return facts.filter(Boolean).join(' · ');
}

const SIDE = 12;

function PicturePager({ pictures, index, onShow }: PicturesProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const window = useWindowDimensions();
  const [size, measure] = useLaidOutSize();
  // 0 until the first layout is measured, which holds back the pager, as its pages need a real
  // width.
  const width = size?.width ?? 0;
  const room = width - 2 * SIDE;
  // A page 400 wide leaves 376 of room; in a window 800 high that gives min(300.8, 480), rounded
  // to 301. The window's share limits the height on wide pages.
  const height = Math.round(Math.min(room * 0.8, window.height * 0.6));
  return (
    <View style={styles.pager} onLayout={measure}>
      {width > 0 && (
        <Pager
          width={width}
          count={pictures.length}
          index={index}
          onTurn={onShow}
          draw={(page) => (
            <View style={[styles.page, { height }]}>
              <Touchable
                role="button"
                aria-label={t('sstv.picture.title')}
                scaleTo={1}
                onPress={() => router.push({ pathname: '/sstv-view', params: { id: pictures[page]!.id } })}
                style={styles.rounded}
              >
                <PictureFrame picture={pictures[page]!} width={room} height={height} />
              </Touchable>
            </View>
          )}
        />
      )}
      {onComputer() && index > 0 && (
        <Turn label={t('sstv.picture.newer')} side="left" onPress={() => onShow(index - 1)} />
      )}
      {onComputer() && index < pictures.length - 1 && (
        <Turn label={t('sstv.picture.older')} side="right" onPress={() => onShow(index + 1)} />
      )}
    </View>
  );
}

interface TurnProps {
  readonly label: string;
  /**
   * Also the style key that places the button, so it must stay the name of a position property.
   */
  readonly side: 'left' | 'right';
  readonly onPress: () => void;
}

/** A mouse can't swipe. */
function Turn({ label, side, onPress }: TurnProps) {
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      aria-label={label}
      scaleTo={0.9}
      onPress={onPress}
      style={[styles.turn, { [side]: SIDE + 8 }]}
    >
      <View style={side === 'right' && styles.turned}>
        <IconBack size={20} color="#ffffff" />
      </View>
    </Touchable>
  );
}

interface PictureFrameProps {
  readonly picture: SstvPicture;
  /** The room for it. */
  readonly width: number;
  readonly height: number;
}

/** A picture in the shape of its mode. The lines that are missing leave the ground. */
function PictureFrame({ picture: { uri, width, height, lines }, ...room }: PictureFrameProps) {
  const styles = useStyles();
  const shape = width / Math.max(1, height);
  // A picture of 320 by 256 has the shape 1.25; in a room of 376 by 301 the width decides with
  // min(376, 376.25), and the frame is 300.8 high. With 128 lines received the image is 376 * 128
  // / 320 = 150.4 high, the upper half of the frame.
  const shown = Math.min(room.width, room.height * shape);
  return (
    <View style={[styles.frame, { width: shown, height: shown / shape }]}>
      <Image
        source={{ uri }}
        resizeMode="stretch"
        style={{ width: shown, height: (shown * Math.max(1, lines)) / Math.max(1, width) }}
      />
    </View>
  );
}

interface ActionsProps {
  readonly picture: SstvPicture;
  /** Without it there is nothing to show. */
  readonly isLast: boolean;
  readonly onNote: (note: string) => void;
}

function Actions({ picture, isLast, onNote }: ActionsProps) {
  const styles = useStyles();
  const t = useT();
  const router = useRouter();
  const { sstv } = useStation();
  const isComputer = useDesktop();
  const { id, uri } = picture;

  const share = () => shareFile(uri, photoName(picture), PNG);

  // `needs-share` goes on to sharing and leaves no note; every other result is told to the reader.
  async function save() {
    const result = await sstv.savePicture(id);
    const album = SSTV_DEFAULT_ALBUM;
    if (result === 'saved') {
      onNote(t(isComputer ? 'sstv.picture.savedTo.computer' : 'sstv.picture.savedTo', { album }));
    } else if (result === 'needs-share') await share();
    else onNote(t(result === 'refused' ? 'sstv.picture.photosRefused' : 'sstv.picture.saveFailed'));
  }

  // `isLast` comes from the render in which the button was pressed, so it still holds after the
  // gallery has changed. With other pictures left the screen stays and settles on a neighbour.
  async function remove() {
    const agreed = await confirmDialog({
      title: t('sstv.picture.deleteTitle'),
      body: t(isComputer ? 'sstv.picture.deleteBody.computer' : 'sstv.picture.deleteBody'),
      confirmText: t('common.delete'),
      cancelText: t('common.cancel'),
      destructive: true,
    });
    if (!agreed) return;
    await sstv.deletePicture(id);
    if (isLast) goBack();
  }

  return (
    <View style={styles.actions}>
      <BarButton icon={IconDownload} label={t('common.save')} onPress={() => detached('sstv.save', save())} />
      {canShare(PNG) && (
        <BarButton icon={IconShare} label={t('common.share')} onPress={() => detached('sstv.share', share())} />
      )}
      {canSendSstv() && (
        <BarButton
          icon={IconSend}
          label={t('common.send')}
          onPress={() => router.dismissTo({ pathname: '/sstv', params: { tab: 'send', send: id } })}
        />
      )}
      <BarButton icon={IconTrash} label={t('common.delete')} onPress={() => detached('sstv.delete', remove())} />
    </View>
  );
}

/**
 * `turn` hangs from the middle of the pager, and its margin of -18, half its height of 36, centres
 * it there.
 */
const useStyles = makeStyles(({ colors }) => ({
  facts: { gap: 14 },
  cw: { marginTop: 6 },
  pager: { marginBottom: 12 },
  page: { alignItems: 'center', justifyContent: 'center' },
  rounded: { borderRadius: radius.control },
  frame: { borderRadius: radius.control, overflow: 'hidden', backgroundColor: PICTURE_GROUND },
  turn: {
    position: 'absolute',
    top: '50%',
    width: 36,
    height: 36,
    marginTop: -18,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: 'rgba(0,0,0,0.55)',
  },
  turned: { transform: [{ rotate: '180deg' }] },
  actions: {
    flexDirection: 'row',
    width: '100%',
    maxWidth: 720,
    alignSelf: 'center',
    paddingHorizontal: 8,
    paddingVertical: 6,
    borderTopWidth: 1,
    borderTopColor: colors.divider,
  },
}));
