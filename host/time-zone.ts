const ASK_EVERY_MS = 60_000;

/**
 * Keeps to the time zone of the computer, which may travel while the station runs. Node.js asks for it once, and again
 * when this variable changes, also from nothing to nothing.
 */
export function followTimeZone(): void {
  if (process.env.TZ !== undefined) return;
  setInterval(() => delete process.env.TZ, ASK_EVERY_MS);
}
