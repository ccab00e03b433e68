import { WebSocket } from 'ws';
import type { OpenSocket } from './api';

/** Browsers and phones give up by themselves on a server that takes the connection and says nothing. */
const HANDSHAKE_MS = 20_000;

// Node.js 20 has no WebSocket of its own.
export const openSocket: OpenSocket = (address) => new WebSocket(address, { handshakeTimeout: HANDSHAKE_MS });
