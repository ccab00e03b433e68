const STAMP = /^(?:\d{4}-\d{2}-\d{2} )?\d{2}:\d{2}:\d{2}\.\d{3} /;
const LONGEST_BLOCK = 3;
/** Twice the same is no run yet. */
const FEWEST_REPEATS = 3;

/** A log in which a link that dials in vain for hours takes one line instead of thousands. */
export function foldRepeats(lines: readonly string[]): readonly string[] {
  const texts = lines.map((line) => line.replace(STAMP, ''));
  const folded: string[] = [];
  let at = 0;
  while (at < lines.length) {
    const run = runAt(texts, at);
    folded.push(...lines.slice(at, at + run.length));
    at += run.length * run.count;
    if (run.count === 1) continue;
    const what = run.length === 1 ? 'the line above' : `the ${run.length} lines above`;
    const [stamp = ''] = STAMP.exec(lines[at - run.length] ?? '') ?? [];
    folded.push(`  … ${what} ${run.count - 1} more times, the last at ${stamp.trimEnd()}`);
  }
  return folded;
}

/** The shortest block that is repeated from here on, and how often it stands there; else the one line. */
function runAt(texts: readonly string[], at: number): { readonly length: number; readonly count: number } {
  for (let length = 1; length <= LONGEST_BLOCK; length++) {
    let end = at + length;
    while (end < texts.length && texts[end] === texts[end - length]) end++;
    const count = Math.floor((end - at) / length);
    if (count >= FEWEST_REPEATS) return { length, count };
  }
  return { length: 1, count: 1 };
}
