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
