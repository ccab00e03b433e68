/*
 * Draws the controls that go with the picture: colours, sizes and the delete button, the bar of
 * tools, and the sheet of stickers. None of them keeps state: what is chosen comes in as props,
 * and a press calls a method of the editor, whose new state then returns as props. All three are
 * memoized, which works only as long as the editor stays the same object and the other props are
 * plain values.
 */
import { memo } from 'react';
import { ScrollView, Text, View } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import { pictureFonts } from '../../../native/picture-maker';
import {
  type Icon,
  IconBox,
  IconMarker,
  IconMove,
  IconPen,
  IconPicture,
  type IconProps,
  IconText,
  IconTrash,
  keepEditing,
  makeStyles,
  radius,
  Sheet,
  Touchable,
  useShortWindow,
  useTheme,
} from '../../../ui';
import { BarButton } from '../bar-button';
import type { EditorTool, PictureEditor } from './editor-session';
import { MARKUP_COLOURS, SIZE_CHOICES, type SizeChoice, STICKERS } from './markup-edits';

/**
 * Matched to MARKUP_COLOURS by position, so both have to keep the same order. A colour without a
 * name here would ask for a text whose key ends in "undefined".
 */
const COLOUR_NAMES = ['white', 'black', 'yellow', 'red', 'cyan', 'green'] as const;
/**
 * Looked up by the size itself, not by its place in the row: size 2 is "large" and has a bar 8
 * high.
 */
const SIZE_NAMES = ['small', 'medium', 'large'] as const;
/** How thick the line on a size's button is. */
const SIZE_BARS = [2, 5, 8] as const;

// Whatever follows a finger draws the screen anew with every step, but not these.

interface EditorOptionsProps {
  readonly editor: PictureEditor;
  readonly colour: string;
  readonly thickness: SizeChoice;
  /**
   * When false, the button turns transparent, is hidden from screen readers and can't be pressed.
   */
  readonly canDelete: boolean;
}

/** The colour and size of what is drawn or selected, and the way to be rid of it. */
export const EditorOptions = memo(({ editor, colour: chosen, thickness, canDelete }: EditorOptionsProps) => {
  const styles = useStyles();
  const t = useT();
  // The editor's remove is handed over bare, here as closeStickers is in the sheet, so both have
  // to work without "this".
  return (
    // A text that is typed takes a new colour or size without an end to the typing.
    <View {...keepEditing} style={styles.row}>
      <View role="radiogroup" aria-label={t('sstv.edit.colours')} style={styles.colours}>
        {MARKUP_COLOURS.map((colour, i) => (
          <Touchable
            key={colour}
            role="radio"
            aria-checked={colour === chosen}
            aria-label={t(`sstv.edit.colour.${COLOUR_NAMES[i]!}`)}
            onPress={() => editor.chooseColour(colour)}
            style={styles.option}
          >
            <View style={[styles.ring, colour === chosen && styles.chosenRing]}>
              <View style={[styles.swatch, { backgroundColor: colour }]} />
            </View>
          </Touchable>
        ))}
      </View>
      <View role="radiogroup" aria-label={t('files.size.label')} style={styles.sizes}>
        {SIZE_CHOICES.map((size) => (
          <Touchable
            key={size}
            role="radio"
            aria-checked={size === thickness}
            aria-label={t(`files.size.${SIZE_NAMES[size]}`)}
            onPress={() => editor.chooseSize(size)}
            style={styles.option}
          >
            <View style={[styles.size, size === thickness && styles.chosenSize]}>
              <View style={[styles.bar, { height: SIZE_BARS[size] }]} />
            </View>
          </Touchable>
        ))}
      </View>
      <Touchable
        role="button"
        aria-label={t('common.delete')}
        // It keeps its place while there is nothing to delete.
        aria-hidden={!canDelete}
        disabled={!canDelete}
        onPress={editor.remove}
        style={[styles.option, styles.delete, !canDelete && styles.absent]}
      >
        <IconTrash size={20} color="#ffffff" />
      </Touchable>
    </View>
  );
});

/**
 * The order here is the order in the bar. Each tool's name is also the end of the key of its
 * label.
 */
const TOOLS: readonly (readonly [EditorTool, Icon])[] = [
  ['photo', IconPicture],
  ['move', IconMove],
  ['text', IconText],
  ['pen', IconPen],
  ['marker', IconMarker],
  ['box', IconBox],
  ['sticker', StickerIcon],
];

/** Some systems have emoji in one colour alone. */
function StickerIcon({ size = 20, color }: IconProps) {
  // At a size of 20 the letter is 17 high in a line of 20, which leaves it some room. The colour
  // is for systems that draw the emoji like a letter.
  return <Text style={[pictureFonts.emoji, { fontSize: size * 0.85, lineHeight: size }, color && { color }]}>😀</Text>;
}

interface EditorToolsProps {
  readonly editor: PictureEditor;
  readonly tool: EditorTool;
  /**
   * Without a photo there is nothing to crop, so that tool is disabled but keeps its place.
   */
  readonly hasPhoto: boolean;
}

export const EditorTools = memo(({ editor, tool: chosen, hasPhoto }: EditorToolsProps) => {
  const styles = useStyles();
  const t = useT();
  const isShort = useShortWindow();
  // In a short window each tool takes a quarter of the width and the bar wraps: the seven tools
  // stand as four and three. Otherwise they share one row equally.
  return (
    <View style={[styles.row, isShort && styles.wrapped]}>
      {TOOLS.map(([tool, icon]) => (
        <View key={tool} style={isShort ? styles.quarter : styles.share}>
          <BarButton
            icon={icon}
            label={t(`sstv.edit.tool.${tool}`)}
            selected={tool === chosen}
            disabled={tool === 'photo' && !hasPhoto}
            onPress={() => editor.chooseTool(tool)}
          />
        </View>
      ))}
    </View>
  );
});

interface StickerSheetProps {
  readonly editor: PictureEditor;
  readonly visible: boolean;
}

export const StickerSheet = memo(({ editor, visible }: StickerSheetProps) => {
  const styles = useStyles();
  const { type } = useTheme();
  const t = useT();
  const title = t('sstv.edit.tool.sticker');
  // A press only calls addSticker. Whether the sheet then closes is up to "visible". Each emoji
  // serves as its own key, so STICKERS must not hold one twice.
  return (
    <Sheet visible={visible} onClose={editor.closeStickers} label={title}>
      <Text style={[type.navTitle, styles.sheetTitle]}>{title}</Text>
      <ScrollView style={styles.sheet} contentContainerStyle={styles.stickers}>
        {STICKERS.map((emoji) => (
          <Touchable
            key={emoji}
            role="button"
            aria-label={emoji}
            onPress={() => editor.addSticker(emoji)}
            style={styles.sticker}
          >
            <Text style={styles.emoji}>{emoji}</Text>
          </Touchable>
        ))}
      </ScrollView>
    </Sheet>
  );
});

/**
 * The shares of 6, 3 and 1 give every option the same width when there are six colours, three
 * sizes and the delete button: at the full 560, less 12 of padding, that is 54.8 each. The ring
 * has a transparent border from the start, so choosing a colour moves nothing. A sticker's 12.5%
 * puts eight in a row.
 */
const useStyles = makeStyles(({ colors }) => ({
  row: { flexDirection: 'row', alignItems: 'center', width: '100%', maxWidth: 560, paddingHorizontal: 6 },
  wrapped: { flexWrap: 'wrap' },
  share: { flex: 1, minWidth: 0 },
  quarter: { width: '25%' },
  colours: { flex: 6, flexDirection: 'row' },
  sizes: { flex: 3, flexDirection: 'row' },
  option: { flex: 1, minWidth: 0, height: 44, alignItems: 'center', justifyContent: 'center' },
  ring: { padding: 2, borderWidth: 2, borderColor: 'transparent', borderRadius: radius.pill },
  chosenRing: { borderColor: '#ffffff' },
  swatch: {
    width: 20,
    height: 20,
    borderRadius: radius.pill,
    borderWidth: 1,
    borderColor: 'rgba(255,255,255,0.4)',
  },
  size: { width: 30, height: 30, alignItems: 'center', justifyContent: 'center', borderRadius: radius.chip },
  chosenSize: { backgroundColor: colors.neutral400 },
  bar: { width: 18, borderRadius: radius.pill, backgroundColor: '#ffffff' },
  delete: { flexGrow: 1 },
  absent: { opacity: 0 },
  sheetTitle: { paddingHorizontal: 18, paddingTop: 14, paddingBottom: 6 },
  sheet: { flexGrow: 0 },
  stickers: { flexDirection: 'row', flexWrap: 'wrap', paddingHorizontal: 12 },
  sticker: { width: '12.5%', height: 48, alignItems: 'center', justifyContent: 'center' },
  emoji: { ...pictureFonts.emoji, fontSize: 26, lineHeight: 34, color: colors.text },
}));
