/*
 * Bundles a piece of source code and any named worker scripts in memory with esbuild, then serves
 * them on a free local port to a page that only loads the bundle. The caller opens the address and
 * calls stop when it is done.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type BuildOptions, build } from 'esbuild';

const FOR_PAGES: BuildOptions = {
  bundle: true,
  write: false,
  outdir: '/',
  resolveExtensions: ['.web.ts', '.web.tsx', '.web.js', '.ts', '.tsx', '.mjs', '.js', '.json'],
  alias: { 'react-native': 'react-native-web' },
  define: {
    __DEV__: 'false',
    'process.env': '{}',
    'process.env.NODE_ENV': '"production"',
    'process.env.EXPO_OS': '"web"',
  },
  loader: { '.wasm': 'file' },
};

export interface ModulePage {
  readonly address: string;
  stop(): void;
}

/** Serves an empty page with a few of the app's modules, and the workers that they start by the names given here. */
export async function serveModules(source: string, workers: Record<string, string> = {}): Promise<ModulePage> {
  const bundles = await Promise.all([
    build({
      ...FOR_PAGES,
      format: 'esm',
      stdin: { contents: source, resolveDir: process.cwd(), sourcefile: 'page.ts' },
    }),
    build({ ...FOR_PAGES, entryPoints: workers }),
  ]);
  // With "/" as output folder, the path of a bundle, such as /stdin.js, is also the path that a
  // request asks for.
  const files = new Map(bundles.flatMap(({ outputFiles }) => outputFiles ?? []).map((file) => [file.path, file]));
  const server = createServer((request, response) => {
    const path = request.url ?? '/';
    // A request may leave the ending out: /sw finds /sw.js.
    const file = files.get(path) ?? files.get(`${path}.js`);
    if (path.endsWith('.wasm')) response.setHeader('Content-Type', 'application/wasm');
    else response.setHeader('Content-Type', file ? 'text/javascript' : 'text/html');
    response.end(file?.contents ?? '<!doctype html><script type="module" src="/stdin.js"></script>');
  });
  // Port 0 lets the system choose, so the address is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const { port } = server.address() as AddressInfo;
  return { address: `http://127.0.0.1:${port}`, stop: () => server.close() };
}
