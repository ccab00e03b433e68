import { getDefaultConfig } from 'expo/metro-config.js';

const config = getDefaultConfig(import.meta.dirname);

// SQLite comes to browsers as WebAssembly.
config.resolver.assetExts.push('wasm');

export default config;
