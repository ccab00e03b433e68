/** What other apps and folders don't take in a name, on one system or another. */
export const UNSAFE_IN_NAME = /[\\/:*?"<>|]/g;
const ENDING = /\.[A-Za-z0-9]{1,5}$/;

const ENDINGS: ReadonlyMap<string, string> = new Map([
  ['image/jpeg', 'jpg'],
  ['image/png', 'png'],
  ['image/gif', 'gif'],
  ['image/webp', 'webp'],
  ['image/heic', 'heic'],
  ['image/heif', 'heif'],
  ['application/pdf', 'pdf'],
  ['application/zip', 'zip'],
  ['application/json', 'json'],
  ['text/plain', 'txt'],
  ['text/csv', 'csv'],
  ['audio/mpeg', 'mp3'],
  ['audio/mp4', 'm4a'],
  ['video/mp4', 'mp4'],
]);

/** A safe name for a file that is to be sent, with an ending where its type has one. */
export function radioFileName(name: string, mimeType: string): string {
  const safe = name.replace(/[\\/:*?"<>|]+/g, '-').trim() || 'file';
  const ending = ENDINGS.get(mimeType.toLowerCase());
  return ENDING.test(safe) || ending === undefined ? safe : `${safe}.${ending}`;
}

/** Whether the app shows such a picture itself. */
export function isViewablePicture(mimeType: string): boolean {
  return /^image\/(jpeg|png|gif|webp|heic|heif|bmp)$/i.test(mimeType);
}

export function isViewableText(mimeType: string): boolean {
  return /^(text\/.*|application\/(json|xml|gpx\+xml|vnd\.google-earth\.kml\+xml))$/i.test(mimeType);
}

/** A smaller copy would lose what moves in a GIF. */
export function isShrinkablePhoto(mimeType: string): boolean {
  return /^image\/(jpeg|jpg|png|webp|heic|heif|bmp)$/i.test(mimeType);
}

/** The name of a photo's smaller copy. */
export function shrunkName(name: string): string {
  return `${name.replace(ENDING, '') || 'photo'}.jpg`;
}
