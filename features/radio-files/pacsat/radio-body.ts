/** Compression for what goes on the air. */
export interface RadioCodec {
  gzip(bytes: Uint8Array): Uint8Array;
  /** Throws when the bytes are not gzip data, or unpack to more than `limit` bytes. */
  gunzip(bytes: Uint8Array, limit: number): Uint8Array;
}

interface RadioBody {
  readonly bytes: Uint8Array;
  readonly gzip: boolean;
}

const SHORTEST_PACKED = 128;
const WORTHWHILE_SHARE = 0.95;
const WORTHWHILE_BYTES = 64;

/** A file's content as it would go on the air: compressed where that saves enough. */
export function radioBody(body: Uint8Array, codec: RadioCodec | null): RadioBody {
  const plain = { bytes: body, gzip: false };
  if (!codec || body.length < SHORTEST_PACKED) return plain;
  const packed = codec.gzip(body);
  const worthwhile = packed.length <= WORTHWHILE_SHARE * body.length && packed.length <= body.length - WORTHWHILE_BYTES;
  return worthwhile ? { bytes: packed, gzip: true } : plain;
}
