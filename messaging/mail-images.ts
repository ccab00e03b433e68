import { asError } from '../foundation/as-error';
import { API_BASE_URL } from '../foundation/build-settings';
import type { InstallAuth } from '../foundation/remote/back-end';
import { keptFiles } from '../native/kept-files';
import { isPictureBlob } from './app-mail';

// Pictures that come with app mail. The back-end keeps them only for a while, so each is fetched once and kept here.

const FOLDER = 'mail-pictures';

/** The back-end doesn't have it any more, so trying again is no use. */
export class PictureGone extends Error {
  override readonly name = 'PictureGone';

  constructor() {
    super('The picture is not available.');
  }
}

let auth: InstallAuth = () => null;
const loading = new Map<string, Promise<string>>();
/** Fetched since the start: the mail that a picture belongs to may not be filed yet. */
const fetched = new Set<string>();

export function setMailImageAuth(source: InstallAuth): void {
  auth = source;
}

type LoadImage = (blob: string) => Promise<string>;

let loadAtStation: LoadImage | null = null;
const loadedAtStation = new Map<string, string>();

/** For a window of the desktop host: its station fetches and keeps the pictures. */
export function followStationImages(load: LoadImage): void {
  loadAtStation = load;
}

/** The address of a picture that can be shown at once. */
export function cachedMailImage(blob: string): string | null {
  if (!isPictureBlob(blob)) return null;
  if (loadAtStation) return loadedAtStation.get(blob) ?? null;
  try {
    return keptFiles.address(pathOf(blob));
  } catch {
    return null; // It can still be fetched.
  }
}

/** The address of a picture, which is fetched if need be. Fails with `PictureGone` when it can't be had any more. */
export async function loadMailImage(blob: string): Promise<string> {
  if (!isPictureBlob(blob)) throw new PictureGone();
  const cached = cachedMailImage(blob);
  if (cached !== null) return cached;
  const running = loading.get(blob);
  if (running) return running;
  const image = (loadAtStation ? fromStation(loadAtStation, blob) : fetchImage(blob)).finally(() =>
    loading.delete(blob),
  );
  loading.set(blob, image);
  return image;
}

/** Deletes the pictures that no mail has any more, and what broken downloads left behind. */
export async function sweepMailImages(inUse: readonly string[]): Promise<void> {
  const isNeeded = (name: string) =>
    inUse.includes(name) || fetched.has(name) || loading.has(name.replace(/\.part$/, ''));
  try {
    for (const name of await keptFiles.list(FOLDER)) if (!isNeeded(name)) await keptFiles.delete(pathOf(name));
  } catch {
    // What is left over now goes at the next start.
  }
}

async function fetchImage(blob: string): Promise<string> {
  const kept = await keptFiles.open(pathOf(blob));
  if (kept !== null) return kept;
  const headers = await auth();
  if (!headers) throw new Error('This install is not registered yet.');
  const url = `${API_BASE_URL.replace(/\/+$/, '')}/api/attachments/${blob}`;
  try {
    const address = await keptFiles.download(url, headers, pathOf(blob));
    fetched.add(blob);
    return address;
  } catch (error) {
    throw isNotFound(error) ? new PictureGone() : error;
  }
}

async function fromStation(load: LoadImage, blob: string): Promise<string> {
  try {
    const address = await load(blob);
    loadedAtStation.set(blob, address);
    return address;
  } catch (error) {
    throw error instanceof Error && error.name === 'PictureGone' ? new PictureGone() : error;
  }
}

/** Each platform's downloads tell the status in their own words. */
function isNotFound(error: unknown): boolean {
  return /\b404\b/.test(asError(error).message);
}

function pathOf(name: string): string {
  return `${FOLDER}/${name}`;
}
