/**
 * A statement came for a database handle that was already closed: the work of a stopped station finishing late. It is
 * refused on purpose, so the crash reporter passes it over.
 */
export class ReleasedDatabaseError extends Error {
  override readonly name = 'ReleasedDatabaseError';

  constructor() {
    super('statement sent through a database handle that was already closed');
  }
}

/** By its name too: errors lose their class on the way from another thread. */
export function isReleasedDatabase(error: unknown): boolean {
  return error instanceof Error && error.name === 'ReleasedDatabaseError';
}
