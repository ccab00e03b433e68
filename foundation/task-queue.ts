/** Runs tasks one after another, each of them whatever became of the one before it. */
export class TaskQueue {
  private last: Promise<unknown> = Promise.resolve();

  /** Answers what the task answers, and fails as it fails. */
  run<T>(task: () => Promise<T>): Promise<T> {
    const result = this.last.then(task);
    this.last = result.catch(() => undefined);
    return result;
  }

  /** Resolves when everything asked for so far has run. */
  async settled(): Promise<void> {
    await this.last;
  }

  /** Resolves when nothing is left to run, also of what the tasks themselves have asked for. */
  async empty(): Promise<void> {
    let last: unknown;
    while (last !== this.last) {
      last = this.last;
      await last;
    }
  }
}
