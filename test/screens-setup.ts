import { cleanup } from '@testing-library/react';
import { afterEach } from 'vitest';
import { leaveScreen } from './screen-router';

/** Each test begins with an empty page, at home. */
afterEach(() => {
  cleanup();
  leaveScreen();
});

/** Nobody has to expect the end of an animation that is cancelled; here it would count as an uncaught failure. */
const { cancel } = Animation.prototype;
Animation.prototype.cancel = function () {
  this.finished.catch(() => {});
  cancel.call(this);
};
