/*
 * Finds the message named in the route and shows the file that came with it. The lookup's result
 * passes through `AttachmentScreen`, which hands a picture blob to `PictureViewer` and the rest to
 * `TextFile`. The text page keeps the outcome of sharing in its own state, while the picture's
 * state comes from `useMailImage` and is drawn inside a `PictureStage`.
 */
import { useLocalSearchParams } from 'expo-router';
import { useEffect, useState } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { isPictureBlob } from '../../../messaging/app-mail';
import type { Message } from '../../../storage';
import {
  canShareFile,
  makeStyles,
  mouseFirst,
  onComputer,
  PictureStage,
  routeParam,
  SettingsPage,
  StageNote,
  StageSpinner,
  shareTextFile,
  Touchable,
  useShared,
  ZoomableImage,
} from '../../../ui';
import { usePictureSize } from '../../threads/picture-size';
import { useMailImage } from './use-mail-image';

const TEXT_FILE = { mimeType: 'text/plain', uti: 'public.plain-text' } as const;

/** The file that came with a message: a picture on the whole screen, a text on a page. */
export function AttachmentScreen() {
  const id = routeParam(useLocalSearchParams().id);
  const message = useMessage(id);
  // The defaults let a message that is undefined, null or without an attachment pass through the
  // same two lines below.
  const { name = null, text = null, blob = null } = message?.attachment ?? {};
  // Only a blob without text can open the viewer. Keyed by blob, it starts afresh when the route
  // moves on to another picture.
  if (text === null && isPictureBlob(blob)) return <PictureViewer key={blob} blob={blob} />;
  // `read` is true for null as well: that no such message exists is also an answer, and the page
  // then says that the text is missing.
  return <TextFile name={name} text={text} read={message !== undefined} />;
}

/** Undefined until the station has answered, null when it has no such message. */
function useMessage(id: string): Message | null | undefined {
  // Needed only as a dependency: a lookup made before the engine was ready is repeated once this
  // changes.
  const ready = useEngineValue((engine) => engine.ready);
  const messageById = useEngineValue((engine) => engine.messageById);
  const [answer, setAnswer] = useState<{ readonly id: string; readonly message: Message | null } | null>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a station that isn't ready knows no message
  useEffect(() => {
    // Turned off by the cleanup, so an answer that comes after a change of id or after leaving the
    // screen is ignored.
    let wanted = true;
    const keep = (message: Message | null) => {
      if (wanted) setAnswer({ id, message });
    };
    // Only a lookup that succeeds reaches `keep`; after a failed first one the message stays
    // undefined and the page shows neither text nor note.
    detached('attachment.message', messageById(id).then(keep));
    return () => {
      wanted = false;
    };
  }, [id, ready, messageById]);
  // An answer counts only for the id it was asked with. Right after a change of id this gives
  // undefined, not the previous message.
  return answer?.id === id ? answer.message : undefined;
}

interface TextFileProps {
  readonly name: string | null;
  readonly text: string | null;
  readonly read: boolean;
}

function TextFile({ name, text, read }: TextFileProps) {
  const shared = useShared();
  const styles = useStyles();
  const t = useT();
  const [status, setStatus] = useState<string | null>(null);
  // Sharing needs a string, so a file without a name goes out under an empty one, while the page's
  // title falls back to a general text.
  const fileName = name ?? '';

  async function share() {
    setStatus(null);
    const result = await shareTextFile(text ?? '', fileName, { kind: TEXT_FILE, dialogTitle: fileName });
    // The two outcomes exclude each other, and the error goes first. A share that reports neither
    // leaves the status empty.
    if (result.error !== null) setStatus(result.error);
    else if (result.downloaded) setStatus(t('channel.diagnostics.downloaded', { name: fileName }));
  }

  // Three cases: nothing but the title while the lookup runs, the note once it is known that there
  // is no text, and otherwise the text with its button. An empty string belongs to the last.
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
 * Draws one thing for each kind of `image`. Pressing the note for 'failed' calls `tryAgain`; the
 * one for 'gone' has no press handler, as there is nothing to repeat.
 */
function PictureViewer({ blob }: { readonly blob: string }) {
  const t = useT();
  const [image, tryAgain] = useMailImage(blob);
  // Called on every render, as hooks must be, with null standing in while there is no uri to
  // measure.
  const size = usePictureSize(image.kind === 'ready' ? image.uri : null);
  return (
    <PictureStage>
      {image.kind === 'ready' && <ZoomableImage uri={image.uri} size={size} label={t('attachment.picture')} />}
      {image.kind === 'loading' && <StageSpinner label={t('attachment.picture.loading')} />}
      {image.kind === 'failed' && (
        <StageNote
          text={t(mouseFirst() ? 'attachment.picture.failed.mouse' : 'attachment.picture.failed')}
          onPress={tryAgain}
        />
      )}
      {image.kind === 'gone' && <StageNote text={t('attachment.picture.gone')} />}
    </PictureStage>
  );
}

const useStyles = makeStyles(({ colors, type }) => ({
  content: { paddingHorizontal: 18, gap: 12 },
  missing: { ...type.body, color: colors.neutral700 },
  status: type.secondary,
  text: type.packet,
}));
