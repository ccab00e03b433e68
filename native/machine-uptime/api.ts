/**
 * Milliseconds since the machine was started, its sleep included, to the second or better. Null where the platform
 * doesn't say. It is slow to ask.
 */
export type MachineUptime = (() => number) | null;
