/*
 * Serves the Bluetooth commands, with `Noble.open` as their way to the radio.
 */
import { bleCommands } from './commands/ble';
import { Noble } from './noble';
import { serveCommands } from './own-process';

serveCommands((emit) => bleCommands(emit, Noble.open));
