import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';

export default defineConfig({
  resolve: {
    alias: [
      { find: /^react-native$/, replacement: 'react-native-web' },
      { find: /^react-native-svg$/, replacement: 'react-native-svg/lib/module/index.js' },
    ],
  },
  test: {
    // A busy machine is no fault of the station's.
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // CI names whoever needed a second try, and why.
    retry: 1,
    expect: { poll: { timeout: 10_000 } },
    projects: [
      {
        // The station: rules, formats, engine and host, as they run in Node.js.
        extends: true,
        resolve: { extensions: ['.node.ts', '.ts', '.tsx', '.mjs', '.js', '.json'] },
        test: {
          name: 'station',
          environment: 'node',
          include: ['**/*.test.ts'],
          setupFiles: ['test/station-setup.ts'],
          exclude: ['**/node_modules/**', 'test/browser/**'],
        },
      },
      {
        // The screens, as they run in a page.
        extends: true,
        define: { __DEV__: 'false', 'process.env.EXPO_OS': '"web"' },
        resolve: {
          extensions: ['.web.tsx', '.web.ts', '.web.js', '.tsx', '.ts', '.mjs', '.js', '.json'],
          mainFields: ['browser', 'module', 'main'],
          alias: { 'expo-router': fileURLToPath(new URL('test/screen-router.tsx', import.meta.url)) },
        },
        test: {
          name: 'screens',
          environment: 'happy-dom',
          // No test asks the provider of the map.
          env: { EXPO_PUBLIC_PLANET_URL: '' },
          include: ['**/*.test.tsx'],
          setupFiles: ['test/screens-setup.ts'],
          exclude: ['**/node_modules/**'],
          server: { deps: { inline: [/react-native/, /expo/] } },
        },
      },
      {
        // The built host and page, in a real browser.
        extends: true,
        resolve: { extensions: ['.node.ts', '.ts', '.tsx', '.mjs', '.js', '.json'] },
        test: {
          name: 'browser',
          environment: 'node',
          include: ['test/browser/**/*.test.ts'],
          testTimeout: 180_000,
          hookTimeout: 180_000,
          // Each of them keeps several cores busy, and a mouse that moves late misses its target.
          sequence: { groupOrder: 1 },
          maxWorkers: '50%',
          retry: 2,
        },
      },
    ],
  },
});
