type Write = () => Promise<unknown>;

/**
 * Writes that are made some time: what fails now, since the disk is full perhaps, is tried again at each run. Those about
 * one subject keep their order. One that is refused again and again holds up no other subject.
 */
export class LastingWrites {
  private readonly subjects = new Map<string, { readonly writes: Write[]; hasFailed: boolean }>();
  private readonly onFailure: (subject: string, error: unknown) => void;

  /** `onFailure` hears of a subject once, until its writes are made. */
  constructor(onFailure: (subject: string, error: unknown) => void) {
    this.onFailure = onFailure;
  }

  get areWaiting(): boolean {
    return this.subjects.size > 0;
  }

  add(subject: string, write: Write): void {
    const known = this.subjects.get(subject);
    if (known) known.writes.push(write);
    else this.subjects.set(subject, { writes: [write], hasFailed: false });
  }

  /** Whoever calls it lets one run end before the next. */
  async run(): Promise<void> {
    for (const [subject, waiting] of this.subjects) {
      const { writes } = waiting;
      try {
        for (let next = writes[0]; next; next = writes[0]) {
          await next();
          writes.shift();
        }
        this.subjects.delete(subject);
      } catch (error) {
        if (!waiting.hasFailed) this.onFailure(subject, error);
        waiting.hasFailed = true;
      }
    }
  }
}
