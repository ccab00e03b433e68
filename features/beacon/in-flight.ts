/** Keeps two beacons of one kind from going out at once. */
export class InFlight {
  private readonly tasks = new Map<string, Promise<void>>();

  get isBusy(): boolean {
    return this.tasks.size > 0;
  }

  has(name: string): boolean {
    return this.tasks.has(name);
  }

  /** Resolves when the one under way has ended. Others may have waited too: look again whether the name is free. */
  async ended(name: string): Promise<void> {
    await this.tasks.get(name);
  }

  /** The name must be free. */
  async run<T>(name: string, task: () => Promise<T>): Promise<T> {
    let land = () => {};
    this.tasks.set(
      name,
      new Promise((resolve) => {
        land = resolve;
      }),
    );
    try {
      return await task();
    } finally {
      this.tasks.delete(name);
      land();
    }
  }
}
