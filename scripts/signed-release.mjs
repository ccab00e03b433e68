import { createHash, sign } from 'node:crypto';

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

/**
 * What stations are told of an archive.
 *
 * @param {string} url
 * @param {Buffer} content
 */
export function describeArchive(url, content) {
  const sha256 = createHash('sha256').update(content).digest('hex');
  // A .gz file tells at its end how long it was.
  return { url, bytes: content.length, sha256, unpackedBytes: content.readUInt32LE(content.length - 4) };
}
