import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { overrides } from '../package.json';

test('the npm of Debian and Ubuntu can install the packages: it fails at an override that is no range of versions', () => {
  const paths = Object.keys(JSON.parse(readFileSync('package-lock.json', 'utf8')).packages);
  const inUse = Object.entries(overrides).filter(([name]) =>
    paths.some((path) => path.endsWith(`node_modules/${name}`)),
  );
  expect(JSON.stringify(inUse)).not.toContain('npm:');
});
