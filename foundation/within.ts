/** Gives a request that long for its answer, and ends whatever of it is still under way once the work is done. */
export async function within<T>(timeoutMs: number, work: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const canceller = new AbortController();
  const timer = setTimeout(() => canceller.abort(), timeoutMs);
  try {
    return await work(canceller.signal);
  } finally {
    clearTimeout(timer);
    canceller.abort();
  }
}
