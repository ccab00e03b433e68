/*
 * Asks Node for the uptime and turns seconds into milliseconds.
 */
import { uptime } from 'node:os';
import type { MachineUptime } from './api';

export const machineUptime: MachineUptime = () => uptime() * 1000;
