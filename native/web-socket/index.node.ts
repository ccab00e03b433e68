import { WebSocket } from 'ws';
import type { OpenSocket } from './api';

// Node.js 20 has no WebSocket of its own.
export const openSocket: OpenSocket = (address) => new WebSocket(address);
