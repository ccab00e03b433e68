/*
 * Opens the platform's built-in WebSocket, setting no handshake limit.
 */
import type { OpenSocket } from './api';

export const openSocket: OpenSocket = (address) => new WebSocket(address);
