import { generateKeyPairSync } from 'node:crypto';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Archive, ReleaseManifest } from '../host/updates/manifest';
import { describeArchive, signedRelease } from '../scripts/signed-release.mjs';

/** The back-end of those who make the releases: it announces the newest one and hands out the archives. */
export class ReleaseServer {
  /** The makers' public key, as a build setting. */
  readonly key: string;
  /** Where in their files the last answers began. */
  readonly begins: number[] = [];
  /** Where the next answers break off, counted from the beginning of the file. */
  readonly breaks: number[] = [];
  /** What it says of the newest release. */
  announcement: unknown = null;
  /** By their addresses. */
  readonly files = new Map<string, Buffer>();
  private readonly keys = generateKeyPairSync('ed25519');
  private readonly server = createServer((request, response) => this.answer(request, response));

  constructor() {
    this.key = this.keys.publicKey.export({ format: 'der', type: 'spki' }).toString('base64');
  }

  get privateKey(): string {
    return String(this.keys.privateKey.export({ format: 'pem', type: 'pkcs8' }));
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  async start(): Promise<void> {
    await new Promise<void>((listening) => this.server.listen(0, '127.0.0.1', listening));
  }

  async stop(): Promise<void> {
    this.server.closeAllConnections();
    await new Promise((closed) => this.server.close(closed));
  }

  announce(release: ReleaseManifest): void {
    this.announcement = this.signed(release);
  }

  signed(release: ReleaseManifest): unknown {
    return signedRelease(release, this.privateKey);
  }

  hold(file: Buffer, name = String(this.files.size)): Archive {
    const url = `${this.url}/archives/${name}`;
    this.files.set(url, file);
    return describeArchive(url, file);
  }

  private answer({ url = '', headers }: IncomingMessage, response: ServerResponse): void {
    if (url === '/api/desktop-release') {
      response.end(JSON.stringify(this.announcement));
      return;
    }
    const file = this.files.get(this.url + url);
    if (!file) {
      response.writeHead(404).end();
      return;
    }
    const first = Number(/^bytes=(\d+)-$/.exec(headers.range ?? '')?.[1] ?? 0);
    this.begins.push(first);
    const place = { 'Content-Range': `bytes ${first}-${file.length - 1}/${file.length}` };
    response.writeHead(first > 0 ? 206 : 200, { 'Content-Length': file.length - first, ...(first > 0 && place) });
    const end = this.breaks.shift();
    if (end === undefined) response.end(file.subarray(first));
    else response.write(file.subarray(first, end), () => response.destroy());
  }
}
