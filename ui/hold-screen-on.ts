import { noteApp } from '../foundation/logs/app-log';
import { keepAwake } from '../native/keep-awake';

const SCREEN = 'quilvane.screen';

/** The last step of each tag: a quick hold and release never overtake each other. */
const steps = new Map<string, Promise<unknown>>();

/**
 * Keeps the screen from going dark while something works, and answers how to let it go. A tag is held once at a time, so
 * whoever holds the screen uses a tag of its own.
 */
export function holdScreenOn(tag: string): () => void {
  const held = inOrder(tag, () => acquireScreenLock(tag)).catch(() => false);
  return () => {
    const release = async () => (await held) && releaseScreenLock(tag);
    inOrder(tag, release).catch((error: unknown) =>
      noteApp('app', `keep screen on (${tag}): not let go (${reasonOf(error)})`),
    );
  };
}

/** True once the screen is held; fails with the platform's own error. */
export async function acquireScreenLock(tag = SCREEN): Promise<true> {
  // A lock that an earlier run of the app has left would count as this one.
  await keepAwake.deactivate(tag).catch(() => {});
  try {
    await keepAwake.activate(tag);
    return true;
  } catch (error) {
    noteApp('app', `keep screen on: not taken (${reasonOf(error)})`);
    throw error;
  }
}

export async function releaseScreenLock(tag = SCREEN): Promise<void> {
  try {
    await keepAwake.deactivate(tag);
  } catch (error) {
    if (!windowIsGone(error)) throw error;
    noteApp('app', 'keep screen on: the window had closed, nothing to let go');
  }
}

function inOrder<T>(tag: string, step: () => Promise<T>): Promise<T> {
  const next = (steps.get(tag) ?? Promise.resolve()).then(step, step);
  steps.set(tag, next);
  return next;
}

function windowIsGone(error: unknown): boolean {
  const code = (error as { readonly code?: unknown } | null)?.code;
  return code === 'ERR_MISSING_ACTIVITY' || reasonOf(error) === 'The current activity is no longer available';
}

/** The platform wraps its own words in several lines; the last one says it. */
function reasonOf(error: unknown): string {
  const text = error instanceof Error ? error.message : String(error);
  return (text.split('\n').at(-1) ?? '').replace('→ Caused by: ', '');
}
