/** What the map's style calls the coasts, lakes and borders that lie under everything. */
export const GROUND_SOURCE = 'ground';

/** Where a page finds them in finer tiles. */
export const GROUND_TILES = '/ground.pmtiles';
