import { mkdirSync, writeFileSync } from 'node:fs';
import { createServer, get } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { dataFolder } from '../../native/data-folder';
import { withKeptFiles } from './kept-files';

const page = withKeptFiles({ answer: (_, response) => void response.end('the page') });
const server = createServer(page.answer);

beforeAll(async () => {
  for (const folder of ['kept/mail-pictures', 'documents']) {
    mkdirSync(join(dataFolder(), folder), { recursive: true });
    writeFileSync(join(dataFolder(), folder, 'a.png'), folder);
  }
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
});
afterAll(() => void server.close());

test.each([
  ['/kept/mail-pictures/a.png', 200, 'image/png'],
  ['/kept/../documents/a.png', 404, undefined],
  ['/kept/%2e%2e/documents/a.png', 404, undefined],
  ['/kept/mail-pictures/', 404, undefined],
  ['/messages', 200, undefined],
])('%s is answered with %s', async (path, status, type) => {
  const { port } = server.address() as AddressInfo;
  const response = await new Promise<import('node:http').IncomingMessage>((answered) =>
    get({ port, path, agent: false }, answered),
  );
  response.resume();
  expect([response.statusCode, response.headers['content-type']]).toEqual([status, type]);
});
