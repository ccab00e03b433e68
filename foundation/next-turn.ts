/** Long work waits for this now and then, so that links, timers and windows have their turn. */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve));
}
