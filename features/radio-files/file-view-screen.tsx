/*
 * Shows one stored file on its own page, found by the route's id and by whether it was sent or
 * received. The record is turned into a ViewedRadioFile, and its type then decides between a
 * picture on a stage and a document page with the start of its text. Both viewers take their
 * actions from useFileActions and report the outcome through SavedBurst. When no record matches, a
 * page says that the file is gone.
 */
import { useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useStation } from '../../engine/use-station';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { outsideFiles } from '../../native/outside-files';
import {
  makeStyles,
  PictureStage,
  routeParam,
  SettingsPage,
  SmallButton,
  StageNote,
  StageSpinner,
  useClock,
  useShared,
  useTheme,
  ZoomableImage,
} from '../../ui';
import { usePictureSize } from '../threads/picture-size';
import { isViewablePicture, isViewableText } from './file-names';
import { fileLine, storedFile } from './file-record';
import { CAN_SAVE_TO_PHOTOS, canDownloadRadioFile, fetchRadioFile, type StoredFile } from './file-sharing';
import { SavedBurst } from './saved-burst';
import { useFileActions } from './use-file-actions';
import { useFileAddress } from './use-file-address';
import { useRadioFiles } from './use-radio-files';

/** As much of a text as is laid out at once. */
const TEXT_PREVIEW_BYTES = 200_000;

/**
 * The inherited id is the key of the bytes. For a sent file that is sentBytesKey of the record's
 * id, so it must not be compared with the id in the route.
 */
interface ViewedRadioFile extends StoredFile {
  readonly size: number;
  readonly caption: string;
}

/** One file that came or went by radio, and the ways out of the app for it. */
export function FileViewScreen() {
  const shared = useShared();
  const { type } = useTheme();
  const t = useT();
  const file = useViewedFile();
  if (!file) {
    return (
      <SettingsPage title={t('files.title')}>
        <View style={shared.column}>
          <View style={shared.block}>
            <Text style={type.body}>{t('files.view.gone')}</Text>
          </View>
        </View>
      </SettingsPage>
    );
  }
  // DocumentView takes whatever isn't a viewable picture. A file that is no text either shows its
  // caption and buttons there, without a preview.
  const Viewer = isViewablePicture(file.mimeType) ? PictureView : DocumentView;
  // The key gives each file a fresh viewer, so an unreadable picture or a loaded text doesn't
  // carry over to the next one.
  return <Viewer key={file.id} file={file} />;
}

function useViewedFile(): ViewedRadioFile | null {
  const t = useT();
  const { clock } = useClock();
  const params = useLocalSearchParams();
  const { received, sent } = useRadioFiles().saved;
  // Only '1' means sent; a missing or different value looks among the received files. The two
  // lists are searched apart, so an id is not found under the wrong flag.
  const records = routeParam(params.sent) === '1' ? sent : received;
  const record = records.find(({ id }) => id === routeParam(params.id));
  return record ? { ...storedFile(record), size: record.size, caption: fileLine(t, record, clock) } : null;
}

interface ViewerProps {
  readonly file: ViewedRadioFile;
}

function PictureView({ file }: ViewerProps) {
  const styles = useStyles();
  const t = useT();
  // Undefined while the address is being looked up, which shows the spinner, and null when the
  // file is gone, which shows the note. The size hook takes null for both.
  const address = useFileAddress(file.id);
  const size = usePictureSize(address ?? null);
  // Phones take photos in formats that many browsers don't know.
  const [isUnreadable, setUnreadable] = useState(false);
  const { burst, dismiss, toPhotos, download, share } = useFileActions(file);
  return (
    <PictureStage>
      <View style={styles.picture}>
        {address === undefined && <StageSpinner />}
        {address === null && <StageNote text={t('files.view.gone')} />}
        {address && !isUnreadable && (
          <ZoomableImage uri={address} size={size} label={file.name} onError={() => setUnreadable(true)} />
        )}
        {isUnreadable && <StageNote text={t('files.view.failed')} />}
      </View>
      <View style={styles.bar}>
        <Text numberOfLines={1} style={styles.caption}>
          {file.caption}
        </Text>
        <View style={[styles.buttons, styles.centred]}>
          {CAN_SAVE_TO_PHOTOS && <SmallButton label={t('files.view.toPhotos')} onPress={toPhotos} />}
          <SaveButton onPress={download} />
          {outsideFiles.canShare(file.name, file) && <SmallButton label={t('files.view.share')} onPress={share} />}
        </View>
      </View>
      <SavedBurst burst={burst} onDismiss={dismiss} />
    </PictureStage>
  );
}

function DocumentView({ file }: ViewerProps) {
  const shared = useShared();
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  // The preview and the note about its cut hang on this together, so neither shows for a file that
  // isn't text or whose bytes are gone.
  const text = useTextStart(file);
  const { burst, dismiss, download, openOutside } = useFileActions(file);
  return (
    <SettingsPage title={file.name}>
      <ScrollView style={shared.list} contentContainerStyle={shared.listContent}>
        <View style={shared.block}>
          <Text style={type.secondary}>{file.caption}</Text>
          <View style={styles.buttons}>
            {/* From a browser's downloads it is opened as well. */}
            {!outsideFiles.savesToDownloads() && <SmallButton label={t('files.view.openWith')} onPress={openOutside} />}
            <SaveButton onPress={download} />
          </View>
        </View>
        {text !== null && (
          <View style={shared.block}>
            <Text selectable style={type.packet}>
              {text}
            </Text>
            {file.size > TEXT_PREVIEW_BYTES && <Text style={type.caption}>{t('files.view.textCut')}</Text>}
          </View>
        )}
      </ScrollView>
      <SavedBurst burst={burst} onDismiss={dismiss} />
    </SettingsPage>
  );
}

/**
 * The label promises the downloads or a folder by what the device can do, while the press runs the
 * same handler either way.
 */
function SaveButton({ onPress }: { readonly onPress: () => void }) {
  const t = useT();
  return (
    <SmallButton
      label={t(canDownloadRadioFile() ? 'files.view.toDownloads' : 'files.view.toFolder')}
      onPress={onPress}
    />
  );
}

/** What a text file begins with; null for other files, and until it has been read. */
function useTextStart({ id, mimeType }: ViewedRadioFile): string | null {
  // Hooks must run on each render, so the check for a text sits inside the effect and other files
  // are never fetched here.
  const { radioFiles } = useStation();
  const [text, setText] = useState<string | null>(null);
  const isText = isViewableText(mimeType);
  useEffect(() => {
    if (!isText) return;
    // Turned off when the file changes or the page closes, so that a slow read can't put its text
    // under another file.
    let wanted = true;
    const show = (bytes: Uint8Array | null) => {
      // The whole file is fetched but only its first 200,000 bytes are decoded. A character that
      // straddles the limit, say with one byte at 199,999 and the next at 200,000, ends the
      // preview as a replacement mark instead of an error. Null bytes leave the text null.
      if (wanted) setText(bytes && new TextDecoder().decode(bytes.subarray(0, TEXT_PREVIEW_BYTES)));
    };
    detached('files.text', fetchRadioFile(radioFiles, id).then(show));
    return () => {
      wanted = false;
    };
  }, [id, isText, radioFiles]);
  return text;
}

/**
 * In the caption the colour follows the spread and so overrides the one that the secondary text
 * style may bring.
 */
const useStyles = makeStyles(({ type }) => ({
  picture: { flex: 1 },
  bar: { gap: 10, paddingHorizontal: 18, paddingTop: 12, paddingBottom: 14 },
  caption: { ...type.secondary, color: '#ffffff', textAlign: 'center' },
  buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  centred: { justifyContent: 'center' },
}));
