import { cleanup } from '@testing-library/react';
import { afterEach } from 'vitest';
import { leaveScreen } from './screen-router';

/** Each test begins with an empty page, at home. */
afterEach(() => {
  cleanup();
  leaveScreen();
});
