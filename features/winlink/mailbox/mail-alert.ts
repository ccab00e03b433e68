// Winlink tells a station that mail is waiting when it hears a beacon with this word in its comment.
const WORD = 'WINLINK';

export function hasMailAlert(comment: string): boolean {
  return wordsOf(comment).some(isAlert);
}

export function withMailAlert(comment: string, on: boolean): string {
  if (!on) {
    return wordsOf(comment)
      .filter((word) => !isAlert(word))
      .join(' ');
  }
  return hasMailAlert(comment) ? comment : `${comment.trim()} ${WORD}`.trim();
}

function wordsOf(comment: string): readonly string[] {
  return comment.trim().split(/\s+/);
}

function isAlert(word: string): boolean {
  return word.toUpperCase() === WORD;
}
