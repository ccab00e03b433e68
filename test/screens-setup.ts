import { cleanup, configure } from '@testing-library/react';
import type { DetachedWindowAPI } from 'happy-dom';
import { afterEach, vi } from 'vitest';
import { leaveScreen } from './screen-router';

/** What is said to screen readers also stands on the screen, and comes a moment later. */
const SPOKEN = '[role=status][aria-live]';

// A busy machine is no fault of the station's.
configure({ asyncUtilTimeout: 10_000, defaultIgnore: `script, style, ${SPOKEN}` });
const { waitFor } = vi;
vi.waitFor = (isSo, options = 10_000) => waitFor(isSo, options);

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

/** Nobody serves the files of the simulated page, and no test asks the internet. */
const { settings } = (window as unknown as { happyDOM: DetachedWindowAPI }).happyDOM;
settings.fetch.interceptor = {
  beforeAsyncRequest: async ({ request, window: page }) =>
    new URL(request.url).hostname === '127.0.0.1' ? undefined : new page.Response(null, { status: 404 }),
};
