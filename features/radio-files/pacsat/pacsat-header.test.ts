/*
 * These tests build PACSAT files and read them back, mostly through `read`, which throws when a
 * header is refused. They pin down the header's length, how names and types survive the trip,
 * which broken headers may still be completed, and which check notices which damage. The SHA-256
 * implementation is compared with Node's own.
 */
import { createHash, randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import {
  buildPacsatFile,
  mimeTypeOf,
  type PacsatFileInfo,
  type PacsatFileSpec,
  parsePacsatHeader,
  verifyPacsatFile,
} from './pacsat-header';
import { sha256 } from './sha256';

const NOW = 1_790_000_000;
/**
 * The type, the name and the missing `gzipOf` keep all optional items out of the header, so its
 * length can be counted by hand.
 */
const SPEC: PacsatFileSpec = {
  body: new TextEncoder().encode('The net meets at eight.'),
  name: 'net.final.txt',
  mimeType: 'text/plain',
  source: 'N0AA-7',
  destination: 'ALL',
  fileNumber: 0xfffffffe,
  now: NOW,
};

test('a header tells what it was built from', () => {
  const file = buildPacsatFile(SPEC);
  const info = read(file);
  // The 168 is 2 bytes of magic, 23 item heads of 3 bytes, 94 bytes of fixed-width data and 3 for
  // the end item. Only source, destination and name vary.
  expect(info).toMatchObject({
    fileNumber: 0xfffffffe,
    fileSize: file.length,
    bodyOffset: 168 + 'N0AA-7'.length + 'ALL'.length + 'net.final.txt'.length,
    createTime: NOW,
    expireTime: NOW + 7 * 86_400,
    gzip: false,
    originalSize: SPEC.body.length,
    source: 'N0AA-7',
    destination: 'ALL',
    name: 'net.final.txt',
    description: null,
  });
  expect(file.subarray(info.bodyOffset)).toEqual(SPEC.body);
  expect(verifyPacsatFile(file, info)).toBeNull();
  // Older ground stations read eight characters and three.
  expect(Buffer.from(file).toString('latin1')).toContain('\x08NETFINAL\x03\x00\x03TXT');
});

test('a packed body keeps the size of its content', () => {
  // The body isn't really gzip data here: parsing goes by the header's items and doesn't look into
  // the body.
  const info = read(buildPacsatFile({ ...SPEC, gzipOf: 70_000 }));
  expect([info.gzip, info.originalSize]).toEqual([true, 70_000]);
});

test.each([
  ['Grüße aus Köln.txt', 'Grüße aus Köln.txt'],
  ['📻.jpg', '📻.jpg'],
  ['x'.repeat(300), 'x'.repeat(255)],
  // Too long in UTF-8, so the old short form has to do.
  [`${'é'.repeat(200)}a-b.jpeg`, 'A-B.JPE'],
  ['', 'file'],
  ['photo\u202egpj.exe', 'photogpj.exe'],
])('the name %j arrives as %j', (name, arrives) => {
  expect(read(buildPacsatFile({ ...SPEC, name })).name).toBe(arrives);
});

test.each([
  ['text/plain', 'text/plain'],
  ['image/svg+xml', 'image/svg+xml'],
  ['text/html; charset=utf-8', 'application/octet-stream'],
  ['', 'application/octet-stream'],
])('a file of type %j arrives as %j', (mimeType, arrives) => {
  expect(mimeTypeOf(read(buildPacsatFile({ ...SPEC, mimeType })))).toBe(arrives);
});

test('a part of a header waits for the rest, anything else is given up', () => {
  const file = buildPacsatFile(SPEC);
  const { bodyOffset } = read(file);
  // Every proper prefix of the header, even the empty one, has to count as incomplete and not as
  // wrong.
  for (let length = 0; length < bodyOffset; length++) {
    expect(parsePacsatHeader(file.subarray(0, length))).toMatchObject({ ok: false, incomplete: true });
  }
  // One item as it stands in a header: the id with its low byte first, the length, the data.
  const item = (id: number, ...data: number[]) => [id, 0, data.length, ...data];
  // The handmade headers with both items are 2 + 7 + 5 + 3 = 17 bytes long. One gives 16 as body
  // offset, the other a file size of 16, which is less than its header.
  const refused: [number[], string][] = [
    [[0x55, 0xaa], 'not a PACSAT file header'],
    [[0xaa, 0x55, ...item(4, 16, 0, 0, 0), ...item(0)], 'header lacks file size or body offset'],
    [[0xaa, 0x55, ...item(4, 17, 0, 0, 0), ...item(11, 16, 0), ...item(0)], 'header lengths do not agree'],
    [[0xaa, 0x55, ...item(4, 16, 0, 0, 0), ...item(11, 17, 0), ...item(0)], 'header lengths do not agree'],
  ];
  for (const [bytes, error] of refused) {
    expect(parsePacsatHeader(Uint8Array.from(bytes))).toEqual({ ok: false, incomplete: false, error });
  }
});

test('a file that is not as it was sent is found out', () => {
  const file = buildPacsatFile(SPEC);
  const info = read(file);
  const changed = (change: (bytes: Uint8Array) => void) => {
    const bytes = file.slice();
    change(bytes);
    return verifyPacsatFile(bytes, info);
  };
  expect(verifyPacsatFile(file.subarray(1), info)).toBe('wrong length');
  // Behind the last item's data come the 3 bytes of the end item, so this hits the last byte of
  // the stored digest. The header's sum is compared before the digest and reports it.
  expect(changed((bytes) => bytes[info.bodyOffset - 4]!++)).toBe('header checksum does not match');
  expect(changed((bytes) => bytes[info.bodyOffset]!++)).toBe('body checksum does not match');
  // The sum stays the same, the digest doesn't.
  expect(changed((bytes) => bytes.subarray(info.bodyOffset).reverse())).toBe('SHA-256 does not match');
});

// The lengths lie around SHA-256's 64-byte blocks: 55 bytes still leave room for the padding in
// the same block, 56 need another one.
test.each([0, 1, 55, 56, 63, 64, 65, 119, 120, 100_000])('digests %i bytes as everybody does', (length) => {
  const bytes = randomBytes(length);
  expect(Buffer.from(sha256(bytes)).toString('hex')).toBe(createHash('sha256').update(bytes).digest('hex'));
});

function read(file: Uint8Array): PacsatFileInfo {
  const header = parsePacsatHeader(file);
  if (!header.ok) throw new Error(header.error);
  return header.info;
}
