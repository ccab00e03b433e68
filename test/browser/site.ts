import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import sirv from 'sirv';

export interface Site {
  readonly address: string;
  stop(): void;
}

/** Serves the built page as a web site does, without a host. */
export async function serveSite(): Promise<Site> {
  const servePage = sirv('build/page', { single: true });
  const server = createServer((request, response) => servePage(request, response));
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const { port } = server.address() as AddressInfo;
  return { address: `http://127.0.0.1:${port}`, stop: () => server.close() };
}
