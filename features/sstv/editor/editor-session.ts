import { dequal } from 'dequal';
import type { SstvCrop } from '../../../native/picture-maker/crop';
import {
  type MarkupText,
  type MarkupWords,
  resolveMarkup,
  type SstvMarkupItem,
} from '../../../native/picture-maker/markup';
import { Published } from '../../../seam/service';
import {
  boxFrom,
  itemAt,
  MARKER_WIDTHS,
  MARKUP_COLOURS,
  moved,
  newId,
  PEN_WIDTHS,
  type Point,
  replaced,
  rounded,
  type SizeChoice,
  STICKER_SIZES,
  scaled,
  stickerItem,
  TEXT_SIZES,
} from './markup-edits';
import { commit, type MarkupHistory, redo, startHistory, undo } from './markup-history';

export type EditorTool = 'photo' | 'move' | 'text' | 'pen' | 'marker' | 'box' | 'sticker';

export interface EditorState {
  readonly history: MarkupHistory;
  readonly crop: SstvCrop;
  readonly tool: EditorTool;
  readonly colour: string;
  readonly thickness: SizeChoice;
  /** The id of an item, which an undo may have taken away. */
  readonly selected: string | null;
  readonly typing: Typing | null;
  readonly isPickingSticker: boolean;
  /** The item that follows a finger, and how far it has come. */
  readonly drag: { readonly id: string; readonly dx: number; readonly dy: number } | null;
  readonly resize: { readonly id: string; readonly factor: number } | null;
  /** The operator's line as it was typed here. Until the settings have it, the picture would show the old one. */
  readonly line: string | null;
}

/** A text while it is typed. */
export interface Typing extends Pick<MarkupText, 'text' | 'x' | 'y' | 'size' | 'colour' | 'align'> {
  /** Null for a new one. */
  readonly id: string | null;
  /** It is the operator's line, which the settings keep. */
  readonly isLine: boolean;
  readonly isSizeChosen: boolean;
}

export interface EditorScene {
  readonly words: MarkupWords;
  /** The picture's width by its height. */
  readonly aspect: number;
}

interface EditorDeps {
  readonly crop: SstvCrop;
  readonly markup: readonly SstvMarkupItem[];
  /** The photo can be moved and zoomed. */
  readonly hasPhoto: boolean;
  readonly scene: () => EditorScene;
  /** Keeps the operator's line. */
  readonly saveLine: (line: string) => void;
}

export const MAX_LINE = 40;
const LEAST_DRAWN = 0.01;
const LEAST_RESIZED = 0.01;

/** What the editor of a picture to send knows and does, from opening to closing. Points are shares of the picture. */
export class PictureEditor {
  readonly state: Published<EditorState>;
  private readonly deps: EditorDeps;

  constructor(deps: EditorDeps) {
    this.deps = deps;
    this.state = new Published<EditorState>({
      history: startHistory(deps.markup),
      crop: deps.crop,
      tool: deps.hasPhoto ? 'photo' : 'move',
      colour: MARKUP_COLOURS[0],
      thickness: 1,
      selected: null,
      typing: null,
      isPickingSticker: false,
      drag: null,
      resize: null,
      line: null,
    });
  }

  readonly undo = () => this.travel(undo);
  readonly redo = () => this.travel(redo);

  private travel(step: typeof undo): void {
    this.settle();
    this.change({ history: step(this.state.get().history) });
  }

  readonly commitCrop = (crop: SstvCrop) => this.change({ crop });

  readonly chooseTool = (tool: EditorTool) => {
    this.settle();
    const { selected } = this.state.get();
    this.change({ tool, selected: tool === 'move' ? selected : null, isPickingSticker: tool === 'sticker' });
  };

  /** Ends whatever is under way and answers what has become of the picture. */
  readonly finish = () => {
    this.settle();
    const { crop, history } = this.state.get();
    return { crop, markup: history.present, line: this.scene().words.line };
  };

  /** What is typed, moved or resized stays as it is now. */
  readonly settle = () => {
    this.finishTyping();
    this.drop();
    this.endResize();
  };

  // Picking, moving and resizing.

  readonly select = (id: string | null) => this.change({ selected: id });

  /** What lies on top there. Nothing is selected off the picture or beside everything. */
  readonly selectAt = (point: Point | null) => this.select(this.topmostAt(point)?.id ?? null);

  /** The item at the point is selected and follows the finger. False where there is none. */
  readonly grab = (point: Point | null): boolean => {
    const item = this.topmostAt(point);
    if (item) this.change({ selected: item.id, drag: { id: item.id, dx: 0, dy: 0 } });
    return item !== undefined;
  };

  readonly dragTo = (dx: number, dy: number) =>
    this.state.update((state) => ({ ...state, drag: state.drag && { ...state.drag, dx, dy } }));

  readonly drop = () => {
    const { drag } = this.state.get();
    if (!drag) return;
    const { id, dx, dy } = drag;
    this.change({ drag: null });
    const item = this.find(id);
    if (item && (dx !== 0 || dy !== 0)) this.replace(moved(item, dx, dy));
  };

  /** Moves what is selected on from where it is now, until it is dropped. */
  readonly push = (dx: number, dy: number) => {
    const { selected, drag } = this.state.get();
    const item = this.find(selected);
    if (item) this.change({ drag: { id: item.id, dx: (drag?.dx ?? 0) + dx, dy: (drag?.dy ?? 0) + dy } });
  };

  /** Makes it larger or smaller than it is now, until `endResize`. */
  readonly grow = (factor: number, point: Point | null) => {
    if (!this.state.get().resize) this.beginResize(point);
    this.resizeTo((this.state.get().resize?.factor ?? 1) * factor);
  };

  readonly release = () => {
    this.drop();
    this.change({ selected: null });
  };

  /** Of what is selected, or else of what lies at the point. */
  readonly beginResize = (point: Point | null) => {
    const item = this.find(this.state.get().selected) ?? this.topmostAt(point);
    if (item) this.change({ selected: item.id, resize: { id: item.id, factor: 1 } });
  };

  readonly resizeTo = (factor: number) =>
    this.state.update((state) => ({ ...state, resize: state.resize && { ...state.resize, factor } }));

  readonly endResize = () => {
    const { resize } = this.state.get();
    if (!resize) return;
    const { id, factor } = resize;
    // As it is drawn: the size of the operator's line follows from its length.
    const drawn = this.resolved().find((one) => one.id === id);
    this.change({ resize: null });
    const item = this.find(id);
    if (!item || Math.abs(factor - 1) < LEAST_RESIZED) return;
    const isText = item.kind === 'text' && drawn?.kind === 'text';
    this.replace(scaled(isText ? { ...item, size: drawn.size } : item, factor));
  };

  readonly remove = () => {
    const { selected, history } = this.state.get();
    if (this.find(selected)) this.commit(history.present.filter(({ id }) => id !== selected));
    this.change({ selected: null });
  };

  // Drawing.

  readonly commitStroke = (points: readonly number[]) => {
    const { tool, thickness, colour } = this.state.get();
    const kind = tool === 'marker' ? 'marker' : 'pen';
    const width = (kind === 'marker' ? MARKER_WIDTHS : PEN_WIDTHS)[thickness];
    this.add({ kind, id: newId(), points: points.map(rounded), width, colour });
  };

  readonly commitBox = (from: Point, to: Point) => {
    if (Math.abs(to.x - from.x) < LEAST_DRAWN && Math.abs(to.y - from.y) < LEAST_DRAWN) return;
    this.add(boxFrom(newId(), roundedPoint(from), roundedPoint(to), this.state.get().colour));
  };

  readonly addSticker = (emoji: string) => {
    const sticker = stickerItem(emoji);
    this.add(sticker);
    this.change({ isPickingSticker: false, tool: 'move', selected: sticker.id, thickness: 1 });
  };

  readonly openStickers = () => this.change({ isPickingSticker: true });
  readonly closeStickers = () => this.change({ isPickingSticker: false });

  // Colour and size: of what is typed, else of what is selected, and of all that comes after.

  readonly chooseColour = (colour: string) => {
    const { typing, selected } = this.state.get();
    this.change({ colour, typing: typing && { ...typing, colour } });
    const item = this.find(selected);
    if (typing || !item || isSticker(item)) return;
    this.replace({ ...item, colour });
  };

  readonly chooseSize = (thickness: SizeChoice) => {
    const { typing, selected } = this.state.get();
    this.change({ thickness, typing: typing && { ...typing, size: TEXT_SIZES[thickness], isSizeChosen: true } });
    const item = this.find(selected);
    if (typing || !item || item.kind === 'box') return;
    if (item.kind === 'text') {
      this.replace({ ...item, size: (item.sticker ? STICKER_SIZES : TEXT_SIZES)[thickness], autoSize: false });
    } else {
      this.replace({ ...item, width: (item.kind === 'marker' ? MARKER_WIDTHS : PEN_WIDTHS)[thickness] });
    }
  };

  // Typing.

  /** A touch with the text tool. */
  readonly textAt = (point: Point | null) => {
    const { typing, colour, thickness } = this.state.get();
    if (typing) {
      const middle = typing.y - 0.3 * typing.size;
      if (!point || Math.abs(point.y - middle) >= typing.size) this.finishTyping();
      return;
    }
    if (!point) return;
    const item = this.topmostAt(point);
    if (item?.kind !== 'text' || item.sticker) {
      const look = { size: TEXT_SIZES[thickness], colour, align: 'left' } as const;
      this.change({ typing: { id: null, text: '', ...point, ...look, isLine: false, isSizeChosen: false } });
    } else if (item.role !== 'callsign') {
      const { id, x, y, align } = item;
      const isLine = item.role === 'line';
      const text = isLine ? this.scene().words.line : item.text;
      const look = { size: item.size, colour: item.colour, align };
      this.change({ typing: { id, text, x, y, ...look, isLine, isSizeChosen: false } });
    }
  };

  readonly type = (text: string) =>
    this.state.update((state) => ({ ...state, typing: state.typing && { ...state.typing, text } }));

  /** Also when nothing is typed any more: a field ends its editing once by Enter and once by losing the focus. */
  readonly finishTyping = () => {
    const { typing, history } = this.state.get();
    if (!typing) return;
    this.change({ typing: null });
    const { id, x, y, size, colour, align, isLine, isSizeChosen } = typing;
    const text = typing.text.trim();
    const item = this.find(id);
    if (isLine) {
      this.keepLine(text);
      const sized = isSizeChosen ? { size, autoSize: false } : {};
      if (item?.kind === 'text') this.replace({ ...item, ...sized, colour });
    } else if (item?.kind === 'text') {
      if (text === '') this.commit(history.present.filter((one) => one !== item));
      else this.replace({ ...item, text, size, colour });
    } else if (text !== '') {
      this.add({ kind: 'text', id: newId(), text, ...roundedPoint({ x, y }), size, colour, align });
    }
  };

  /** The editor closes. What was typed as the operator's line is kept even so, as everywhere else. */
  readonly leave = () => {
    const { typing } = this.state.get();
    if (typing?.isLine) this.keepLine(typing.text.trim());
  };

  private keepLine(text: string): void {
    const line = text.slice(0, MAX_LINE);
    if (line === this.scene().words.line) return;
    this.change({ line });
    this.deps.saveLine(line);
  }

  // The items.

  private scene(): EditorScene {
    return sceneOf(this.state.get(), this.deps.scene());
  }

  private topmostAt(point: Point | null): SstvMarkupItem | undefined {
    const scene = this.scene();
    return point ? itemAt(drawnItems(this.state.get(), scene), point, scene.aspect) : undefined;
  }

  private resolved(): readonly SstvMarkupItem[] {
    const { words, aspect } = this.scene();
    return resolveMarkup(this.state.get().history.present, words, aspect);
  }

  private find(id: string | null): SstvMarkupItem | undefined {
    return this.state.get().history.present.find((item) => item.id === id);
  }

  private add(item: SstvMarkupItem): void {
    this.commit([...this.state.get().history.present, item]);
  }

  private replace(item: SstvMarkupItem): void {
    this.commit(replaced(this.state.get().history.present, item));
  }

  /** What changes nothing is no step to undo. */
  private commit(items: readonly SstvMarkupItem[]): void {
    const { history } = this.state.get();
    if (!dequal(history.present, items)) this.change({ history: commit(history, items) });
  }

  private change(change: Partial<EditorState>): void {
    this.state.update((state) => ({ ...state, ...change }));
  }
}

/** With the line that was typed here. */
export function sceneOf({ line }: Pick<EditorState, 'line'>, scene: EditorScene): EditorScene {
  return line === null ? scene : { ...scene, words: { ...scene.words, line } };
}

/** The items as they show now, without the one that is typed. */
export function drawnItems(state: EditorState, { words, aspect }: EditorScene): readonly SstvMarkupItem[] {
  const { history, typing, drag, resize } = state;
  return resolveMarkup(history.present, words, aspect)
    .filter(({ id }) => id !== typing?.id)
    .map((item) => (item.id === resize?.id ? scaled(item, resize.factor) : item))
    .map((item) => (item.id === drag?.id ? moved(item, drag.dx, drag.dy) : item));
}

/** The colour that shows as the chosen one. */
export function colourShown({ typing, selected, colour, history }: EditorState): string {
  const item = history.present.find(({ id }) => id === selected);
  return typing?.colour ?? (item && !isSticker(item) ? item.colour : colour);
}

function isSticker(item: SstvMarkupItem): boolean {
  return item.kind === 'text' && item.sticker === true;
}

function roundedPoint({ x, y }: Point): Point {
  return { x: rounded(x), y: rounded(y) };
}
