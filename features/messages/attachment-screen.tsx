/*
 * Shows the attachment of the message whose id is in the route. The id leads to a lookup in the
 * engine, and its answer decides between two views: a picture blob without text goes to a black
 * full-bleed viewer, everything else to a settings page with the text, a note that it is missing,
 * or nothing yet. The text page can share or save what it shows, and the viewer follows the state
 * of the image as it loads.
 */
import { useLocalSearchParams } from 'expo-router';
import { StatusBar } from 'expo-status-bar';
import { useEffect, useState } from 'react';
import { ActivityIndicator, ScrollView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/i18n-provider';
import { isPictureBlob } from '../../messaging/app-mail';
import type { Message } from '../../storage';
import {
  canShareFile,
  goBack,
  IconX,
  makeStyles,
  mouseFirst,
  onComputer,
  radius,
  routeParam,
  SettingsPage,
  shareTextFile,
  Touchable,
  useFullBleed,
  useShared,
  ZoomableImage,
} from '../../ui';
import { usePictureSize } from './picture-size';
import { useMailImage } from './use-mail-image';

const TEXT_FILE = { mimeType: 'text/plain', uti: 'public.plain-text' } as const;

/** The file that came with a message: a picture on the whole screen, a text on a page. */
export function AttachmentScreen() {
  const id = routeParam(useLocalSearchParams().id);
  const message = useMessage(id);
  // Still loading, no such message and a message without an attachment all come out as three nulls
  // here; only `read` below tells the first from the others.
  const { name = null, text = null, blob = null } = message?.attachment ?? {};
  // A text wins over a blob. The key mounts a new viewer for another blob, so no state of the
  // previous picture carries over.
  if (text === null && isPictureBlob(blob)) return <PictureViewer key={blob} blob={blob} />;
  return <TextFile name={name} text={text} read={message !== undefined} />;
}

/** Undefined until the station has answered, null when it has no such message. */
function useMessage(id: string): Message | null | undefined {
  // The effect doesn't use it but depends on it: when it changes the message is looked up again,
  // which replaces a null that came too early.
  const ready = useEngineValue((engine) => engine.ready);
  const messageById = useEngineValue((engine) => engine.messageById);
  const [answer, setAnswer] = useState<{ readonly id: string; readonly message: Message | null } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a station that isn't ready knows no message
  useEffect(() => {
    // Each run has its own flag, so a slow answer for an earlier id can't overwrite a later one.
    let wanted = true;
    const keep = (message: Message | null) => {
      if (wanted) setAnswer({ id, message });
    };
    // If the lookup fails, `keep` isn't called and the answer stays as it was.
    detached('attachment.message', messageById(id).then(keep));
    return () => {
      wanted = false;
    };
  }, [id, ready, messageById]);
  // The id is stored with the answer because state outlives a change of route: going from message
  // 'a' to 'b', the answer for 'a' counts as undefined until that for 'b' is in.
  return answer?.id === id ? answer.message : undefined;
}

interface TextFileProps {
  readonly name: string | null;
  readonly text: string | null;
  /**
   * False while the lookup is running, so that the note about a missing text doesn't flash up
   * before the answer.
   */
  readonly read: boolean;
}

function TextFile({ name, text, read }: TextFileProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const [status, setStatus] = useState<string | null>(null);
  const fileName = name ?? '';

  async function share() {
    // Clears the outcome of the last attempt, so an old error doesn't stand beside a new one.
    setStatus(null);
    const result = await shareTextFile(text ?? '', fileName, { kind: TEXT_FILE, dialogTitle: fileName });
    // An error comes before the note about a download. With neither, nothing is written under the
    // button.
    if (result.error !== null) setStatus(result.error);
    else if (result.downloaded) setStatus(t('channel.diagnostics.downloaded', { name: fileName }));
  }

  // An empty text is still a text: the checks are against null, so '' gets its share button and no
  // note that it is missing.
  return (
    <SettingsPage title={name ?? t('channel.diagnostics')}>
      <ScrollView style={shared.list} contentContainerStyle={[shared.listContent, styles.content]}>
        {read && text === null && (
          <Text style={styles.missing}>{t(onComputer() ? 'attachment.missing.computer' : 'attachment.missing')}</Text>
        )}
        {text !== null && (
          <>
            <View style={shared.inlineRow}>
              <Touchable role="button" onPress={() => detached('attachment.share', share())} style={shared.smallButton}>
                <Text style={shared.smallButtonText}>
                  {t(canShareFile(fileName, TEXT_FILE) ? 'channel.diagnostics.share' : 'channel.diagnostics.save')}
                </Text>
              </Touchable>
            </View>
            {status !== null && <Text style={styles.status}>{status}</Text>}
            <Text selectable style={styles.text}>
              {text}
            </Text>
          </>
        )}
      </ScrollView>
    </SettingsPage>
  );
}

/**
 * The kind of `image` picks what is drawn, and only 'failed' can be pressed to try again; 'gone'
 * is final here. The close button comes last and so lies over the picture, and it is there in
 * every state.
 */
function PictureViewer({ blob }: { readonly blob: string }) {
  const styles = useStyles();
  const t = useT();
  // Keeps the close button clear of the screen's edges: with an inset of 47 above, it stands at 47
  // + 10 = 57.
  const insets = useSafeAreaInsets();
  const [image, tryAgain] = useMailImage(blob);
  // There is no uri before the image is ready, so the size is asked for with null until then.
  const size = usePictureSize(image.kind === 'ready' ? image.uri : null);
  useFullBleed();
  return (
    <View style={styles.viewer}>
      <StatusBar style="light" />
      {image.kind === 'ready' && <ZoomableImage uri={image.uri} size={size} label={t('attachment.picture')} />}
      {image.kind === 'loading' && (
        <ActivityIndicator color="#ffffff" aria-label={t('attachment.picture.loading')} style={styles.centre} />
      )}
      {image.kind === 'failed' && (
        <Touchable role="button" onPress={tryAgain} style={styles.centre}>
          <Text style={styles.onBlack}>
            {t(mouseFirst() ? 'attachment.picture.failed.mouse' : 'attachment.picture.failed')}
          </Text>
        </Touchable>
      )}
      {image.kind === 'gone' && (
        <View style={styles.centre}>
          <Text style={styles.onBlack}>{t('attachment.picture.gone')}</Text>
        </View>
      )}
      <Touchable
        role="button"
        aria-label={t('common.close')}
        scaleTo={0.9}
        onPress={goBack}
        style={[styles.close, { top: insets.top + 10, right: insets.right + 12 }]}
      >
        <IconX size={20} color="#ffffff" strokeWidth={2.4} />
      </Touchable>
    </View>
  );
}

/**
 * The viewer's black and white are fixed and don't follow the theme, unlike the colours of the
 * text page.
 */
const useStyles = makeStyles(({ colors, type }) => ({
  content: { paddingHorizontal: 18, gap: 12 },
  missing: { ...type.body, color: colors.neutral700 },
  status: type.secondary,
  text: type.packet,
  viewer: { flex: 1, backgroundColor: '#000000' },
  centre: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24 },
  onBlack: { ...type.body, color: '#ffffff', textAlign: 'center' },
  close: {
    position: 'absolute',
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.pill,
    backgroundColor: 'rgba(0,0,0,0.5)',
  },
}));
