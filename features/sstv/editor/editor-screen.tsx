/*
 * Shows the full-screen editor for the picture that is about to be sent, or a note leading back
 * when there is none. One `PictureEditor` lives as long as the screen and holds the edits; the
 * screen draws its published state and passes touches, buttons and keys to it. The composition is
 * read once at the start and written back only by `done`, so closing in another way drops the
 * changes to crop and markup. The operator's line goes its own way, into the settings through
 * `saveLine`.
 */
import { Stack, useRouter } from 'expo-router';
import { StatusBar } from 'expo-status-bar';
import { useEffect, useRef, useState } from 'react';
import { KeyboardAvoidingView, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useEngineValue } from '../../../engine/use-engine';
import { detached } from '../../../foundation/detached';
import { useT } from '../../../foundation/locale/i18n-provider';
import { noteApp } from '../../../foundation/logs/app-log';
import { pageKeys } from '../../../native/page-keys';
import { useSnapshot } from '../../../seam/use-snapshot';
import {
  CloseButton,
  goBack,
  type Icon,
  IconRedo,
  IconUndo,
  makeStyles,
  mouseFirst,
  PictureStage,
  radius,
  SchemeProvider,
  StageNote,
  Touchable,
  useCommitOnLeave,
  useFullBleed,
  useScreenFocused,
  useShortWindow,
} from '../../../ui';
import { pictureComposer, type SstvSource } from '../sending/picture-composer';
import { useSendLook } from '../sending/use-send-look';
import { EditorCanvas } from './editor-canvas';
import { EditorOptions, EditorTools, StickerSheet } from './editor-controls';
import { colourShown, type EditorTool, PictureEditor, sceneOf } from './editor-session';

/** Crops the photo of the picture to send, and lays texts, strokes, boxes and stickers over it. */
export function SstvEditScreen() {
  const t = useT();
  const router = useRouter();
  // Read once, so a later change of the composition doesn't swap the picture under an open editor.
  const [source] = useState(() => pictureComposer.composition.get().source);
  if (source)
    return (
      <SchemeProvider scheme="dark">
        <Editor source={source} />
      </SchemeProvider>
    );
  // The address was opened by itself.
  return (
    <PictureStage>
      <StageNote text={t('sstv.send.empty')} onPress={() => router.replace('/sstv')} />
    </PictureStage>
  );
}

function Editor({ source }: { readonly source: SstvSource }) {
  const styles = useStyles();
  const t = useT();
  const insets = useSafeAreaInsets();
  useFullBleed();
  // A phone on its side has room for the picture only beside the controls.
  const isShort = useShortWindow();
  const updateConfig = useEngineValue((engine) => engine.updateConfig);
  const { look, mode } = useSendLook();
  // What the settings say at this render. The line typed here may be newer, which is why `sceneOf`
  // is laid over it for drawing.
  const stored = { words: { callsign: look.callsign, line: look.text }, aspect: mode.width / mode.height };
  // The editor is created once and would go on seeing the values of the first render. Through this
  // ref its `scene` callback gets those of the latest.
  const latest = useRef(stored);
  latest.current = stored;
  const [{ crop, markup, photo }] = useState(() => {
    const { photo: size, ...composition } = pictureComposer.composition.get();
    // Null for a card, and also for a photo whose size isn't known. The editor then starts with
    // the move tool instead of the photo tool.
    return { ...composition, photo: source.kind !== 'card' && size ? { ...size, uri: source.uri } : null };
  });
  // In a state initialiser, so that further renders keep the same editor and with it the undo
  // history.
  const [editor] = useState(
    () =>
      new PictureEditor({
        crop,
        markup,
        hasPhoto: photo !== null,
        scene: () => latest.current,
        saveLine: (sstvSendText) => detached('sstv.sendText', updateConfig({ sstvSendText })),
      }),
  );
  const state = useSnapshot(editor.state);
  // `leave` saves a line that is still being typed, and nothing else. After `done` it finds no
  // typing left, since `finish` has settled it.
  useCommitOnLeave(editor.leave);
  useEditorKeys(editor);

  function done() {
    // Has to come first: it ends typing, dragging and resizing, so the markup read below includes
    // them.
    const edited = editor.finish();
    const { length } = edited.markup;
    noteApp('sstv', `picture edited: ${length} item${length === 1 ? '' : 's'} on it`);
    // The line comes from the editor, because `look.text` may still hold the old one while the
    // settings are being saved.
    detached('sstv.edit', pictureComposer.applyEdit(edited.crop, edited.markup, { ...look, text: edited.line }));
    goBack();
  }

  // The card colour is a number and loses its leading zeros in base 16, so it is padded to six
  // digits: 255 gives "ff" and then "0000ff". `canDelete` looks the selected id up among the
  // present items, because an undo may have taken that item away.
  return (
    <KeyboardAvoidingView behavior="padding" style={styles.screen}>
      <StatusBar style="light" />
      {/* A stroke that begins at the edge of an iPhone must not lead back. */}
      <Stack.Screen options={{ gestureEnabled: false }} />
      <View style={[styles.body, { paddingTop: insets.top }]}>
        <View style={styles.header}>
          <CloseButton onPress={goBack} color="#ffffff" />
          <Text role="heading" aria-level={1} numberOfLines={2} style={styles.title}>
            {t('sstv.edit.title')}
          </Text>
          <Step icon={IconUndo} label={t('sstv.edit.undo')} steps={state.history.past.length} onPress={editor.undo} />
          <Step icon={IconRedo} label={t('sstv.edit.redo')} steps={state.history.future.length} onPress={editor.redo} />
          <Touchable role="button" onPress={done} style={styles.done}>
            <Text style={styles.doneText}>{t('common.done')}</Text>
          </Touchable>
        </View>
        <View style={[styles.body, isShort && styles.sideways]}>
          <EditorCanvas
            editor={editor}
            state={state}
            scene={sceneOf(state, stored)}
            photo={photo}
            cardColour={`#${look.cardColour.toString(16).padStart(6, '0')}`}
          />
          <View style={[styles.controls, isShort && styles.beside]}>
            <Text numberOfLines={isShort ? 4 : 2} style={styles.hint}>
              {t(hintFor(state.tool))}
            </Text>
            <EditorOptions
              editor={editor}
              colour={colourShown(state)}
              thickness={state.thickness}
              canDelete={!state.typing && state.history.present.some(({ id }) => id === state.selected)}
            />
            <EditorTools editor={editor} tool={state.tool} hasPhoto={photo !== null} />
          </View>
        </View>
      </View>
      <StickerSheet editor={editor} visible={state.isPickingSticker} />
    </KeyboardAvoidingView>
  );
}

function useEditorKeys(editor: PictureEditor): void {
  const inFront = useScreenFocused();
  useEffect(() => {
    // Another screen on top must not have its keys taken by this editor.
    if (!inFront) return;
    return pageKeys.watch((event) => {
      // The handler answers true for a key it has used and false for one it leaves alone. With the
      // sticker sheet open, Delete would otherwise remove an item behind it.
      if (editor.state.get().isPickingSticker || event.altKey) return false;
      // With Shift held the key arrives as "Z", which would miss the comparison below.
      const key = event.key.toLowerCase();
      const isCommand = event.ctrlKey || event.metaKey;
      // Picks one of two arrow function fields and calls it; they keep their `this` although they
      // are taken off the editor.
      if (isCommand && key === 'z') (event.shiftKey ? editor.redo : editor.undo)();
      else if (isCommand && key === 'y') editor.redo();
      else if (key === 'delete' || key === 'backspace') editor.remove();
      else return false;
      // Also when there was nothing to undo or remove.
      return true;
    });
  }, [editor, inFront]);
}

interface StepProps {
  readonly icon: Icon;
  readonly label: string;
  /** How many there are to take. */
  readonly steps: number;
  /**
   * Not reached while `steps` is 0, since the button is disabled then.
   */
  readonly onPress: () => void;
}

/**
 * An undo or redo button in the header. It is dimmed as well as disabled when its side of the
 * history is empty.
 */
function Step({ icon: Picture, label, steps, onPress }: StepProps) {
  const styles = useStyles();
  return (
    <Touchable
      role="button"
      aria-label={label}
      disabled={steps === 0}
      scaleTo={0.9}
      hitSlop={8}
      onPress={onPress}
      style={steps === 0 && styles.dimmed}
    >
      <Picture size={22} color="#ffffff" />
    </Touchable>
  );
}

/**
 * Answers a translation key, not the text itself. Pen and marker share one.
 */
function hintFor(tool: EditorTool) {
  const byMouse = mouseFirst();
  switch (tool) {
    case 'photo':
      return byMouse ? 'sstv.send.crop.hint.computer' : 'sstv.send.crop.hint';
    case 'move':
      return byMouse ? 'sstv.edit.hint.move.computer' : 'sstv.edit.hint.move';
    case 'text':
      return byMouse ? 'sstv.edit.hint.text.computer' : 'sstv.edit.hint.text';
    case 'pen':
    case 'marker':
      return byMouse ? 'sstv.edit.hint.draw.computer' : 'sstv.edit.hint.draw';
    default:
      // Only box and sticker get here, and they have one hint for mouse and finger alike. `as
      // const` keeps the exact keys in the type, where a plain string would not do for `t`.
      return `sstv.edit.hint.${tool}` as const;
  }
}

/**
 * `body` serves twice, for the whole column and for the part below the header; `sideways` turns
 * only the inner one into a row. There the controls get a fixed 280 and the canvas the rest. The
 * least height of the hint keeps the buttons below from jumping when a short text replaces a
 * longer one.
 */
const useStyles = makeStyles(({ type, colors }) => ({
  screen: { flex: 1, backgroundColor: '#000000' },
  header: { flexDirection: 'row', alignItems: 'center', gap: 14, height: 52, paddingHorizontal: 12 },
  title: { ...type.navTitle, flex: 1, lineHeight: 21, color: '#ffffff' },
  done: { paddingHorizontal: 14, paddingVertical: 7, borderRadius: radius.pill, backgroundColor: colors.brand500 },
  doneText: { ...type.button, color: colors.onBrand },
  dimmed: { opacity: 0.35 },
  body: { flex: 1, paddingBottom: 6 },
  sideways: { flexDirection: 'row' },
  controls: { alignItems: 'center', gap: 2 },
  beside: { width: 280, justifyContent: 'flex-end' },
  hint: { ...type.caption, minHeight: 34, paddingHorizontal: 14, textAlign: 'center', color: '#ffffff' },
}));
