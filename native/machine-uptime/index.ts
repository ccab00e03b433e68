/*
 * Offers no uptime here, so callers must check for null.
 */
import type { MachineUptime } from './api';

export const machineUptime: MachineUptime = null;
