import { createPublicKey, verify } from 'node:crypto';
import { isRecord, parseJson } from '../../foundation/json';
import { askBackEnd } from '../../foundation/remote/back-end';
import { like, list, must, type Of, record, text, within } from '../../foundation/shape';

const archive = {
  url: must(text),
  bytes: must(within(1, Number.MAX_SAFE_INTEGER)),
  sha256: must(like(/^[0-9a-f]{64}$/)),
  unpackedBytes: must(within(1, Number.MAX_SAFE_INTEGER)),
};

const manifest = record({
  version: must(like(/^\d+\.\d+\.\d+$/)),
  notes: text,
  /** Host and page, for stations that have the runtime of this release already. */
  scripts: must(record(archive)),
  /** Everything, for one system each. */
  systems: list(record({ system: must(text), runtime: must(text), ...archive })),
});

/** What the makers announce of their newest release. */
export type ReleaseManifest = Of<typeof manifest>;
export type Archive = ReleaseManifest['scripts'];

const ADDRESS = '/api/desktop-release';

/** Asks a back-end for the newest release. It may be in strange hands, so whatever the makers haven't signed is refused. */
export async function newestRelease(baseUrl: string, key: string): Promise<ReleaseManifest> {
  const { ok, status, body } = await askBackEnd(ADDRESS, { base: baseUrl });
  if (!ok) throw new Error(`the back-end answered ${status} when asked for the newest version`);
  const { manifest: signed, signature } = isRecord(body) ? body : {};
  if (typeof signed !== 'string' || typeof signature !== 'string' || !isSigned(signed, signature, key))
    throw new Error('what the back-end says of a newer version is not signed by the makers of this one');
  const release = manifest(parseJson(signed));
  if (!release) throw new Error('what the makers say of their newest version makes no sense to this one');
  return release;
}

/** The key is that of a PEM file, without the lines around it. */
function isSigned(content: string, signature: string, key: string): boolean {
  const makers = createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' });
  return verify(null, Buffer.from(content), makers, Buffer.from(signature, 'base64'));
}
