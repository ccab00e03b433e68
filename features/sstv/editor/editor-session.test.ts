/*
 * Drives a `PictureEditor` without any screen, through the calls that gestures, buttons and text
 * fields make, and checks the published state, the undo steps and the lines saved. Each test opens
 * its own editor on the same markup. Within a test the order counts, since later calls build on
 * the selection, typing and history left by earlier ones.
 */
import { expect, test } from 'vitest';
import { DEFAULT_CROP } from '../../../native/picture-maker/crop';
import { defaultMarkup, type MarkupText, type SstvMarkupItem } from '../../../native/picture-maker/markup';
import { colourShown, drawnItems, PictureEditor, sceneOf } from './editor-session';

const ASPECT = 1.25;
/**
 * The line is as long as `MAX_LINE` allows.
 */
const SCENE = { words: { callsign: 'Q0OWN', line: 'x'.repeat(40) }, aspect: ASPECT };
const CALLSIGN = { x: 0.1, y: 0.1 };
const LINE = { x: 0.1, y: 0.95 };
const NOWHERE = { x: 0.5, y: 0.4 };
/**
 * Covers 0.4 to 0.6 across and 0.5 to 0.7 down, so `ON_BOX` is its middle.
 */
const BOX: SstvMarkupItem = { kind: 'box', id: 'box', x: 0.4, y: 0.5, w: 0.2, h: 0.2, colour: '#000000' };
const ON_BOX = { x: 0.5, y: 0.6 };

/** A photo with the callsign, the operator's line and a box. */
function openEditor() {
  const saved: string[] = [];
  // The box comes last, so `last()` finds it until something is added.
  const markup = [...defaultMarkup(false, ASPECT, ''), BOX];
  const saveLine = (line: string) => saved.push(line);
  // The scene stays the same whatever is saved, like settings that haven't caught up yet.
  const editor = new PictureEditor({ crop: DEFAULT_CROP, markup, hasPhoto: true, scene: () => SCENE, saveLine });
  // Looked up anew at each call, because the editor replaces its state instead of changing it.
  const item = (id: string) => editor.state.get().history.present.find((one) => one.id === id);
  const last = () => editor.state.get().history.present.at(-1);
  const steps = () => editor.state.get().history.past.length;
  return { editor, saved, item, last, steps };
}

test('what is dragged and pinched moves and grows in one step each, and what stays as it was makes none', () => {
  const { editor, item, steps } = openEditor();
  editor.chooseTool('move');
  expect(editor.grab(NOWHERE)).toBe(false);
  editor.dragTo(0.3, 0.3);
  editor.drop();
  editor.grab(ON_BOX);
  editor.drop();
  // No point is needed, as the box is still selected from the grab. The factor 1.005 is less than
  // 0.01 away from 1 and counts as no change.
  editor.beginResize(null);
  editor.resizeTo(1.005);
  editor.endResize();
  expect(steps()).toBe(0);

  editor.grab(ON_BOX);
  editor.dragTo(0.1, -0.1);
  // Offsets count from the start of the drag and replace each other: 0.4 + 0.2 gives 0.6, and 0.5
  // - 0.2 gives 0.3.
  editor.dragTo(0.2, -0.2);
  editor.drop();
  expect(item('box')).toMatchObject({ x: expect.closeTo(0.6), y: expect.closeTo(0.3) });
  expect(steps()).toBe(1);
  // The middle of the box where it lies now. The two undos below take back the removal and then
  // the move.
  editor.selectAt({ x: 0.7, y: 0.4 });
  editor.remove();
  expect(item('box')).toBeUndefined();
  editor.undo();
  editor.undo();
  expect(item('box')).toEqual(BOX);
});

test('a line that sizes itself grows from the size that it shows', () => {
  const { editor, item } = openEditor();
  editor.chooseTool('move');
  editor.beginResize(LINE);
  editor.resizeTo(2);
  // Taken before `endResize`, which clears the factor. The stored item must then have this very
  // size.
  const shown = drawnItems(editor.state.get(), SCENE).find(({ id }) => id === 'line') as MarkupText;
  editor.endResize();
  expect(shown.size).toBeCloseTo(0.0958, 4);
  // The text stays empty in the markup, because the words of the line come from the settings.
  expect(item('line')).toMatchObject({ size: shown.size, autoSize: false, text: '' });
});

test('an item that is held with another tool moves, and nothing is selected afterwards', () => {
  const { editor, item } = openEditor();
  editor.chooseTool('pen');
  editor.grab(ON_BOX);
  editor.dragTo(0.1, 0);
  editor.release();
  expect(item('box')).toMatchObject({ x: expect.closeTo(0.5) });
  expect(editor.state.get()).toMatchObject({ selected: null, drag: null });
});

test('a touch with the text tool changes a text, begins one, or ends the typing', () => {
  const { editor, last, steps } = openEditor();
  editor.chooseTool('text');
  // The callsign can't be typed over, so this touch starts nothing.
  editor.textAt(CALLSIGN);
  editor.textAt(null);
  expect(editor.state.get().typing).toBeNull();

  editor.textAt(ON_BOX);
  editor.type('  ');
  // Far enough from the text being typed to end it, and spent on that: the line under the finger
  // doesn't open. Blanks alone add no item.
  editor.textAt(LINE);
  expect([editor.state.get().typing, steps()]).toEqual([null, 0]);

  editor.textAt(ON_BOX);
  editor.type(' CQ ');
  editor.chooseColour('#FFE600');
  // Only the height counts. The middle of the typed text is at 0.6 - 0.3 × 0.11 = 0.567, and 0.55
  // is nearer to it than one text size, so typing goes on.
  editor.textAt({ x: 0.9, y: 0.55 });
  expect(editor.state.get().typing?.text).toBe(' CQ ');
  // Done ends the typing by itself.
  expect(editor.finish().markup.at(-1)).toMatchObject({ text: 'CQ', colour: '#FFE600', x: 0.5, y: 0.6, size: 0.11 });

  editor.textAt({ x: 0.52, y: 0.58 });
  editor.finishTyping();
  // Opening a text and closing it unchanged adds no step to the one that created it.
  expect(steps()).toBe(1);
  editor.textAt({ x: 0.52, y: 0.58 });
  editor.type('');
  editor.finishTyping();
  expect(last()).toEqual(BOX);
});

test('the operator’s line goes to the settings, also when the editor is left in the middle of it', () => {
  const { editor, saved, item, steps } = openEditor();
  editor.chooseTool('text');
  editor.textAt(LINE);
  editor.type(' 73 ');
  const { line } = editor.finish();
  // The line is trimmed and saved, but the item itself is unchanged, so there is nothing to undo.
  expect([saved, line, steps()]).toEqual([['73'], '73', 0]);
  // The settings may take a moment to say so.
  const words = sceneOf(editor.state.get(), SCENE).words;
  expect(words.line).toBe('73');

  editor.textAt(LINE);
  // An emptied line keeps its item, unlike other texts, which are removed.
  editor.type('');
  editor.chooseColour('#FF2D2D');
  editor.finishTyping();
  expect(item('line')).toMatchObject({ colour: '#FF2D2D', text: '', autoSize: true });
  editor.textAt(ON_BOX);
  editor.type('Never mind');
  // Leaving drops a new text; only the operator's line is saved.
  editor.leave();
  expect(saved).toEqual(['73', '']);

  const left = openEditor();
  left.editor.textAt(LINE);
  left.editor.type('Left');
  left.editor.leave();
  expect(left.saved).toEqual(['Left']);
});

test('colours and sizes are those of what is drawn next, and of what is selected', () => {
  const { editor, last, item, steps } = openEditor();
  editor.chooseTool('marker');
  editor.chooseColour('#2EE65A');
  editor.chooseSize(2);
  editor.commitStroke([0.123456, 0.5]);
  // Points are rounded to four decimals.
  expect(last()).toMatchObject({ kind: 'marker', points: [0.1235, 0.5], width: 0.13, colour: '#2EE65A' });
  // Under 0.01 both ways, so no box is made. The next one is as narrow but 0.3 high: it stays,
  // widened to 0.01.
  editor.commitBox({ x: 0.5, y: 0.5 }, { x: 0.505, y: 0.509 });
  editor.commitBox({ x: 0.5, y: 0.5 }, { x: 0.505, y: 0.8 });
  expect(last()).toMatchObject({ kind: 'box', w: 0.01, h: expect.closeTo(0.3) });

  editor.addSticker('📻');
  expect(editor.state.get()).toMatchObject({ tool: 'move', selected: last()!.id, thickness: 1 });
  const before = steps();
  editor.chooseColour('#FF2D2D');
  // A sticker has no colour to choose, so the choice only counts for what is drawn next.
  expect([steps(), colourShown(editor.state.get())]).toEqual([before, '#FF2D2D']);
  editor.chooseSize(0);
  expect(last()).toMatchObject({ size: 0.18, colour: '#FFFFFF' });
  editor.select('callsign');
  editor.chooseColour('#00E5FF');
  expect(item('callsign')).toMatchObject({ colour: '#00E5FF' });
});
