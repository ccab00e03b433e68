/*
 * Serves the Bluetooth commands, with `Noble.open` as their way to the radio.
 */
import { bleCommands } from '../commands/ble';
import { serveCommands } from '../own-process';
import { Noble } from './noble';

serveCommands((emit) => bleCommands(emit, Noble.open));
