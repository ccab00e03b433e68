import { copyFileSync, existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { getDefaultConfig } from 'expo/metro-config.js';
import { writeLicences } from './scripts/licences.mjs';
import { buildSettings, PROJECT } from './scripts/project.mjs';

const config = getDefaultConfig(import.meta.dirname);

// SQLite comes to browsers as WebAssembly, the map's letters as web fonts.
config.resolver.assetExts.push('wasm', 'woff2');

// The map draws in a worker, which a page loads by an address of its own. Not every server sends an ".mjs" as a script.
const packaged = join(import.meta.dirname, 'node_modules/maplibre-gl/dist/maplibre-gl-worker.mjs');
const served = join(import.meta.dirname, 'public/maplibre-gl-worker.js');
if (!existsSync(served) || !readFileSync(served).equals(readFileSync(packaged))) copyFileSync(packaged, served);

writeLicences();

// The builder's cache is one for the whole machine, and the modules in it hold the settings of their build.
config.cacheVersion = `${PROJECT} ${buildSettings()}`;

export default config;
