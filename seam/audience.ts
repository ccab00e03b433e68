/** Those who look at something that the station does for them. */
export class Audience {
  private readonly visitors = new Set<object>();
  private readonly lastLeft: () => Promise<void>;

  /** `lastLeft` is called when the last of them has left, but not for a window that closes. */
  constructor(lastLeft: () => Promise<void>) {
    this.lastLeft = lastLeft;
  }

  /** Answers the function by which the visitor leaves. `gone` tells that its window has closed. */
  attend(gone: AbortSignal): () => Promise<void> {
    const visitor = {};
    if (gone.aborted) return async () => {};
    this.visitors.add(visitor);
    const forget = () => this.visitors.delete(visitor);
    gone.addEventListener('abort', forget, { once: true });
    return async () => {
      gone.removeEventListener('abort', forget);
      if (forget() && this.visitors.size === 0) await this.lastLeft();
    };
  }
}
