/** What was thrown, as an error: browsers and native modules also throw texts and events. */
export function asError(thrown: unknown): Error {
  return thrown instanceof Error ? thrown : new Error(String(thrown));
}
