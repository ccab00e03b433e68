import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { builtPage } from './page';

test('a running station keeps its page when the next build replaces it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'page-'));
  writeFileSync(join(folder, 'index.html'), '<head></head>');
  writeFileSync(join(folder, 'entry-0123456789abcdef0123456789abcdef.js'), 'run()');
  const page = builtPage(folder, {
    os: 'linux',
    keyStore: 'none',
    bundle: null,
    version: '1',
    cw: false,
    typed: { start: '', stop: '' },
  });
  rmSync(folder, { recursive: true });

  const server = createServer(page.answer);
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const { port } = server.address() as AddressInfo;
  const ask = async (path: string, accept: string) => {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { headers: { accept } });
    return [answer.status, answer.headers.get('content-type'), (await answer.text()).slice(0, 40)];
  };
  expect([
    await ask('/entry-0123456789abcdef0123456789abcdef.js?x', '*/*'),
    await ask('/gone.js', '*/*'),
    await ask('/thread/direct:N0CALL', 'text/html'),
  ]).toEqual([
    [200, 'text/javascript', 'run()'],
    [404, null, ''],
    [200, 'text/html; charset=utf-8', '<head><script>globalThis.__APRS_DESKTOP_'],
  ]);
  server.close();
});
