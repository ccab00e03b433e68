import { sign } from 'node:crypto';

/**
 * What a back-end answers when a station asks for its newest release.
 *
 * @param {import('../host/updates/manifest').ReleaseManifest} release
 * @param {import('node:crypto').KeyLike} privateKey
 */
export function signedRelease(release, privateKey) {
  const manifest = JSON.stringify(release);
  return { manifest, signature: sign(null, Buffer.from(manifest), privateKey).toString('base64') };
}
