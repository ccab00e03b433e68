import type { FileFolder, FillSmallFiles, SmallFiles } from './api';
import { PageStore, type Part } from './page-store';
import { asidePath, insideFolder } from './path';

interface MirroredFile {
  /** Null where there is no such file any more. */
  readonly text: string | null;
  readonly order: number;
}

/** A page has no files that answer at once, so they are all held here and written to the browser's database behind it. */
const mirror = new Map<string, MirroredFile>();
const page = Math.random().toString(36).slice(2);
let store: PageStore | null = null;
let otherTabs: BroadcastChannel | null = null;

/** A browser that lends no storage still runs the station: its files then last as long as the page. */
export const fillSmallFiles: FillSmallFiles = async () => {
  try {
    const opened = await PageStore.open();
    // The tab that takes the station over from another one needs its files as they are then, not as they were at its start.
    const meanwhile: Part[] = [];
    otherTabs = new BroadcastChannel('quilvane-files');
    otherTabs.onmessage = ({ data }: MessageEvent<Part>) => (store ? follow(data) : meanwhile.push(data));
    for (const { file, order, text } of await opened.load()) mirror.set(file, { order, text });
    store = opened;
    meanwhile.forEach(follow);
  } catch (error) {
    console.warn('This browser keeps no files for Quilvane', error);
  }
};

export const smallFiles: SmallFiles = {
  exists: (folder, path) => smallFiles.read(folder, path) !== null,
  read: (folder, path) => mirror.get(locate(folder, path))?.text ?? null,
  write: (folder, path, text) => change(locate(folder, path), true, text),
  append: (folder, path, text) => change(locate(folder, path), false, text),
  delete(folder, path) {
    if (smallFiles.exists(folder, path)) change(locate(folder, path), true, null);
  },

  setAside(folder, path) {
    const text = smallFiles.read(folder, path);
    if (text === null) return null;
    const aside = asidePath(path, (taken) => smallFiles.exists(folder, taken));
    smallFiles.write(folder, aside, text);
    smallFiles.delete(folder, path);
    return aside;
  },

  list(folder, path) {
    const start = path === '' ? `${folder}/` : `${locate(folder, path)}/`;
    const inside = [...mirror].filter(([file, { text }]) => text !== null && file.startsWith(start));
    return inside.map(([file]) => file.slice(start.length)).filter((name) => !name.includes('/'));
  },
};

function locate(folder: FileFolder, path: string): string {
  return `${folder}/${insideFolder(path)}`;
}

function change(file: string, whole: boolean, text: string | null): void {
  const order = Math.max(Date.now(), (mirror.get(file)?.order ?? 0) + 1);
  const part: Part = { file, order, page, whole, text };
  apply(part);
  store?.note(part);
  otherTabs?.postMessage(part);
}

function follow(part: Part): void {
  if (part.order > (mirror.get(part.file)?.order ?? 0)) apply(part);
}

function apply({ file, order, whole, text }: Part): void {
  const before = mirror.get(file);
  mirror.set(file, {
    order: Math.max(order, before?.order ?? 0),
    text: whole ? text : (before?.text ?? '') + (text ?? ''),
  });
}
