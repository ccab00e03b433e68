/*
 * Exercises the picture cache against a fake back-end and real files in a temporary folder. Every
 * test gets a folder of its own, and start() loads the module afresh, so what survives from one
 * start to the next is what lies on disk.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { FakeBackEnd } from '../test/fake-back-end';

const backEnd = new FakeBackEnd();
const picture = (digit: number) => `${String(digit).repeat(32)}.png`;
const at = (blob: string) => `/api/attachments/${blob}`;
let folder: string;

beforeAll(async () => {
  await backEnd.start();
  process.env.EXPO_PUBLIC_API_BASE_URL = `${backEnd.url}/`;
});
afterAll(async () => {
  await backEnd.stop();
  delete process.env.EXPO_PUBLIC_API_BASE_URL;
});
beforeEach(() => {
  process.env.QUILVANE_DATA = mkdtempSync(join(tmpdir(), 'quilvane-images-'));
  folder = join(process.env.QUILVANE_DATA, 'kept', 'mail-pictures');
  // The back-end runs on through all tests, so its list of requests is emptied in place for the
  // counts below.
  backEnd.requests.length = 0;
});
afterEach(() => {
  rmSync(process.env.QUILVANE_DATA ?? '', { recursive: true });
  delete process.env.QUILVANE_DATA;
});

/** The app as it starts anew, with only its files from before. */
async function start() {
  // Drops the module's maps of running and finished downloads along with its authorization, as a
  // restart would.
  vi.resetModules();
  const images = await import('./mail-images');
  images.setMailImageAuth(() => ({ authorization: 'Bearer token' }));
  return images;
}

test('a picture is fetched once, however many ask for it, and is there after a restart', async () => {
  const images = await start();
  backEnd.reply(at(picture(1)), { body: 'pixels' });
  expect(images.cachedMailImage(picture(1))).toBeNull();
  // The second call finds the first one's promise in the map of running downloads, since that is
  // set before anything is awaited.
  const addresses = await Promise.all([images.loadMailImage(picture(1)), images.loadMailImage(picture(1))]);
  expect(addresses).toEqual(Array(2).fill(`/kept/mail-pictures/${picture(1)}`));
  expect(readFileSync(join(folder, picture(1)), 'utf8')).toBe('"pixels"');
  expect(backEnd.requests).toHaveLength(1);
  expect(backEnd.requests[0]?.headers.authorization).toBe('Bearer token');
  expect((await start()).cachedMailImage(picture(1))).toBe(addresses[0]);
});

test('a picture that the back-end has no more is gone; one that failed can be tried again', async () => {
  const images = await start();
  await expect(images.loadMailImage(picture(4))).rejects.toBeInstanceOf(images.PictureGone);
  // A name that isn't a picture's is turned down before any request, so the count stays at the one
  // for picture 4.
  await expect(images.loadMailImage('../../documents/window-key')).rejects.toBeInstanceOf(images.PictureGone);
  expect(backEnd.requests).toHaveLength(1);
  backEnd.reply(at(picture(2)), 'break');
  await expect(images.loadMailImage(picture(2))).rejects.not.toBeInstanceOf(images.PictureGone);
  // A broken download leaves neither the picture nor a part of it; the folder itself may not exist
  // yet.
  expect(existsSync(folder) ? readdirSync(folder) : []).toEqual([]);
  backEnd.reply(at(picture(2)), { body: 'pixels' });
  expect(await images.loadMailImage(picture(2))).toContain(picture(2));

  images.setMailImageAuth(() => null);
  await expect(images.loadMailImage(picture(3))).rejects.toThrow('This install is not registered yet.');
});

test('pictures that no mail has any more are deleted, but not those that have just come', async () => {
  const images = await start();
  mkdirSync(folder, { recursive: true });
  for (const name of [picture(1), picture(2), `${picture(1)}.part`]) writeFileSync(join(folder, name), '');
  backEnd.reply(at(picture(3)), { body: 'pixels' });
  await images.loadMailImage(picture(3));
  await images.sweepMailImages([picture(1)]);
  // Picture 2 and the partial file go. Picture 3 isn't in the list either, but it was fetched
  // since the start.
  expect(readdirSync(folder).sort()).toEqual([picture(1), picture(3)]);
});

test('a window has its pictures from its station', async () => {
  const [station, window] = [await start(), await start()];
  window.followStationImages((blob) => station.loadMailImage(blob));
  backEnd.reply(at(picture(1)), { body: 'pixels' });
  const address = await window.loadMailImage(picture(1));
  expect(window.cachedMailImage(picture(1))).toBe(address);
  // Two loads of the module have two PictureGone classes, so the window knows the station's error
  // by its name and throws its own.
  await expect(window.loadMailImage(picture(4))).rejects.toBeInstanceOf(window.PictureGone);
});
