import type { EndListening, EventHandler, HostBridge } from '../foundation/desktop';
import { Arguments, type CommandGroup, type HostCommand } from './command';

/**
 * Every command and event of the host. The station in the host's process has them all, by direct calls; windows have
 * those that are meant for them.
 */
export class CommandTable {
  private readonly groups: CommandGroup[] = [];
  private readonly commands = new Map<string, HostCommand>();
  private readonly windowEvents = new Set<string>();
  private readonly handlers = new Map<string, Set<EventHandler>>();

  add(group: CommandGroup): void {
    this.groups.push(group);
    for (const [name, command] of Object.entries(group.commands)) {
      if (this.commands.has(name)) throw new Error(`two host commands are called "${name}"`);
      this.commands.set(name, command);
    }
    for (const event of group.windowEvents ?? []) this.windowEvents.add(event);
  }

  /** What `invoke` and `listen` reach in the host's own process. */
  readonly forStation: HostBridge = {
    invoke: async (name, args) => this.find(name).run(new Arguments(args)),
    listen: async (event, handler) => this.listen(event, handler),
  };

  /** What they reach from a window, through its socket. */
  readonly forWindows: HostBridge = {
    invoke: async (name, args) => {
      const command = this.find(name);
      if (!command.forWindows) throw new Error(`the host command "${name}" is not for windows`);
      return command.run(new Arguments(args));
    },
    listen: async (event, handler) => {
      if (!this.windowEvents.has(event)) throw new Error(`the host event "${event}" is not for windows`);
      return this.listen(event, handler);
    },
  };

  readonly emit = (event: string, payload: unknown): void => {
    for (const handler of [...(this.handlers.get(event) ?? [])]) handler(payload);
  };

  /** Closes what the commands have opened, the last group first; one that fails doesn't keep the others open. */
  async stop(): Promise<void> {
    for (const group of this.groups.toReversed()) {
      try {
        await group.stop?.();
      } catch (error) {
        console.error('Not everything closed well:', error);
      }
    }
  }

  private find(name: string): HostCommand {
    const command = this.commands.get(name);
    // The station recognises a host that lacks an ability by these words.
    if (!command) throw new Error(`no command called "${name}"`);
    return command;
  }

  private listen(event: string, handler: EventHandler): EndListening {
    const handlers = this.handlers.get(event) ?? new Set();
    // A function of its own for every subscription: two with the same handler end one by one.
    const subscription: EventHandler = (payload) => handler(payload);
    this.handlers.set(event, handlers.add(subscription));
    return () => handlers.delete(subscription);
  }
}
