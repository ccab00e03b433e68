const CLUB = /\b(club|society|association|group|radio|arc)\b/i;

/** The first name out of a register's entry such as "SMITH, JOHN A", or null where it is no person's. */
export function firstName(name: string): string | null {
  if (CLUB.test(name)) return null;
  const [surname = '', given] = name.split(',');
  const word = (given ?? surname).trim().split(/\s+/)[0] ?? '';
  const letters = word.replace(/[^\p{L}'’-]/gu, '');
  if (letters.length < 2) return null;
  const [initial = '', ...rest] = letters;
  return initial.toUpperCase() + rest.join('').toLowerCase();
}
