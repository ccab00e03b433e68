/** Keeps two beacons of one kind from going out at once. */
export class InFlight {
  private readonly tasks = new Map<string, Promise<void>>();

  get isBusy(): boolean {
    return this.tasks.size > 0;
  }

  has(name: string): boolean {
    return this.tasks.has(name);
  }

  /** Resolves once nothing of this name is under way. */
  async free(name: string): Promise<void> {
    while (this.tasks.has(name)) await this.tasks.get(name);
  }

  /** The name must be free. */
  async run(name: string, task: () => Promise<void>): Promise<void> {
    let land = () => {};
    this.tasks.set(
      name,
      new Promise((resolve) => {
        land = resolve;
      }),
    );
    try {
      await task();
    } finally {
      this.tasks.delete(name);
      land();
    }
  }
}
