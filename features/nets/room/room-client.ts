import { noteApp } from '../../../foundation/logs/app-log';
import { askBackEnd, type BackEndAnswer, type InstallAuth } from '../../../foundation/remote/back-end';
import { TaskQueue } from '../../../foundation/task-queue';
import { serverClockAhead } from '../../../foundation/time/server-clock';
import { timeOfDay } from '../../../foundation/time/timing';
import { uptime } from '../../../foundation/time/uptime';
import {
  type ReadPage,
  type RoomHistory,
  type RoomPage,
  readNewest,
  readRoomPosts,
  roomPostsPath,
  withOlder,
} from './room-history';

const TIMEOUT_MS = 10_000;
const REFRESH_REST_MS = 60_000;

interface Room {
  /** One after another: each goes on from what the one before it has left. */
  readonly reads: TaskQueue;
  history: RoomHistory | null;
  refreshedAt: number;
  noted: string;
}

/** By group, for as long as the app runs. */
const rooms = new Map<string, Room>();

export function heldRoomHistory(group: string): RoomHistory | null {
  return rooms.get(group.toUpperCase())?.history ?? null;
}

/**
 * The room's posts with everything new; what was held when nothing could be read. The time is that of the station's
 * check-in, if it is in the group.
 */
export function refreshRoomHistory(
  auth: InstallAuth,
  group: string,
  checkedInAt: number | null,
): Promise<RoomHistory | null> {
  const room = roomOf(group);
  return room.reads.run(() => refresh(room, auth, group, checkedInAt));
}

/** The room's posts with one more page before them; null when that couldn't be read. */
export function olderRoomHistory(auth: InstallAuth, group: string): Promise<RoomHistory | null> {
  const room = roomOf(group);
  return room.reads.run(() => readOlder(room, auth, group));
}

async function refresh(
  room: Room,
  auth: InstallAuth,
  group: string,
  checkedInAt: number | null,
): Promise<RoomHistory | null> {
  const now = uptime();
  if (room.history && now - room.refreshedAt < REFRESH_REST_MS) return room.history;
  room.refreshedAt = now;
  let problem = '';
  const readPage: ReadPage = async (before) => {
    const read = await askForPage(auth, group, before);
    if (typeof read !== 'string') return read;
    problem = read;
    return null;
  };
  const { history, pages, failed } = await readNewest(room.history, checkedInAt, readPage);
  room.history = history ?? room.history;
  if (failed && pages === 0) note(group, `not read, ${problem}`);
  else if (history) {
    note(group, `${history.posts.length} held from the server${history.more ? ', more before them' : ''}`);
  }
  return history;
}

async function readOlder(room: Room, auth: InstallAuth, group: string): Promise<RoomHistory | null> {
  const held = room.history;
  if (!held?.more) return held;
  const read = await askForPage(auth, group, held.from);
  if (typeof read === 'string') {
    note(group, `an older page not read, ${read}`);
    return null;
  }
  room.history = withOlder(held, read.page);
  return room.history;
}

function roomOf(group: string): Room {
  const key = group.toUpperCase();
  const room = rooms.get(key) ?? { reads: new TaskQueue(), history: null, refreshedAt: 0, noted: '' };
  rooms.set(key, room);
  return room;
}

/** Answers a page, or what went wrong. */
async function askForPage(
  auth: InstallAuth,
  group: string,
  before: number | null,
): Promise<{ readonly page: RoomPage; readonly ahead: number | null } | string> {
  let sentAt: number;
  let answer: BackEndAnswer;
  try {
    const headers = await auth();
    if (!headers) return 'no install token yet';
    sentAt = timeOfDay();
    answer = await askBackEnd(roomPostsPath(group, before), {
      headers: { ...headers, accept: 'application/json' },
      timeoutMs: TIMEOUT_MS,
    });
  } catch {
    return 'the server could not be reached';
  }
  if (!answer.ok) return `the server answered ${answer.status}`;
  const page = readRoomPosts(answer.body);
  if (!page) return 'an answer that could not be read';
  return { page, ahead: serverClockAhead(page.now, sentAt, timeOfDay()) };
}

/** Said once, however often the same happens. */
function note(group: string, detail: string): void {
  const room = roomOf(group);
  if (detail === room.noted) return;
  room.noted = detail;
  noteApp('app', `room ${group.toUpperCase()}: earlier posts: ${detail}`);
}
