const GUESS_METRES = 1000;

/**
 * Whether an accuracy is that of a browser that only knows the network, or of a phone that only hears a mast. Such a
 * place may be a country away, and on the air it would look like a position.
 */
export function isGuess(accuracyMetres: number | null | undefined): boolean {
  return (accuracyMetres ?? 0) > GUESS_METRES;
}
