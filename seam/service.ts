/**
 * Screens reach the station through services. A service is a plain record of three kinds of members:
 * snapshots, which screens show; functions that answer later, which screens call; and events, which happen once.
 * What they carry is plain data: texts, numbers, lists, records, maps, sets, bytes, and functions that answer later.
 *
 *     export interface GpsService {
 *       readonly fix: Snapshot<Fix | null>;
 *       start(): Promise<void>;
 *     }
 *
 * Where station and screens share a runtime, the screens hold the record itself. In a window of the desktop host
 * they hold its likeness, kept up over the window's socket, and don't know the difference.
 */
export { Announced, type Events, Published, type Snapshot } from '../foundation/state/published';
