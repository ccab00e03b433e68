/**
 * Condenses the thread dump of an app that stopped responding into a short report: the lines
 * before the first thread, the heap figures, a few chosen threads and the number of the others. A
 * line counts as the header of a thread when it starts with a quoted name and has a tid or sysTid
 * with a digit further on. The parts are cut out separately and joined by blank lines.
 */
const THREAD_HEADER = /^"[^"]+" .*\b(?:tid|sysTid)=\d/;

const HEAP_LINES = [
  'Heap: ',
  'Free memory',
  'Total memory',
  'Max memory',
  'Zygote space size',
  'Total bytes allocated',
  'Total bytes freed',
  'Total number of allocations',
  'Total time spent in GC',
  'Total GC count',
  'Total GC time',
  'Total blocking GC',
  'Total time waiting for GC',
  'Total mutator paused time',
  'Total pre-OOME GC count',
  'Mean GC',
  'Registered native bytes',
];

/** The threads that can hold up the app, most telling first: its own, the garbage collector's and the script's. */
const KEPT_THREADS = ['main', 'HeapTaskDaemon', 'mqt_v_js', 'mqt_js', 'mqt_v_native', 'mqt_native_modules'];
const MAX_HEADER_LINE = 300;
const MAX_THREAD_LINES = 70;

/** What matters of the hundred threads that the system writes down when an app stops responding. */
export function condenseAnrTrace(dump: string): string {
  const lines = dump.split('\n');
  const firstThread = lines.findIndex(isThreadHeader);
  // Without a recognisable thread there is nothing to choose from, so the dump is returned whole
  // and at its full length.
  if (firstThread < 0) return dump;
  const threads = threadsOf(lines.slice(firstThread));
  const kept = KEPT_THREADS.flatMap((name) => {
    // The closing quote and the space belong to the search, so "main" does not also find a thread
    // whose name merely begins that way.
    const thread = threads.find(([header]) => header?.startsWith(`"${name}" `));
    return thread ? [thread] : [];
  });
  const others = threads.length - kept.length;
  return [
    headerOf(lines.slice(0, firstThread)),
    heapOf(lines),
    ...kept.map(shortened),
    ...(others > 0 ? [`(${others} other threads left out)`] : []),
  ].join('\n\n');
}

function isThreadHeader(line: string): boolean {
  return THREAD_HEADER.test(line);
}

function isHeapLine(line: string): boolean {
  return HEAP_LINES.some((start) => line.trim().startsWith(start));
}

/** Each thread from its header to the next blank line. */
function threadsOf(lines: readonly string[]): readonly (readonly string[])[] {
  const threads: string[][] = [];
  let current: string[] | null = null;
  for (const line of lines) {
    if (isThreadHeader(line)) {
      current = [line];
      threads.push(current);
    } else if (line.trim() === '') current = null;
    else current?.push(line);
  }
  return threads;
}

function headerOf(lines: readonly string[]): string {
  // Heap lines are taken out here because heapOf gathers them from the whole dump, and they would
  // otherwise appear twice.
  const kept = lines.filter((line) => !isHeapLine(line));
  const cut = kept.map((line) => (line.length > MAX_HEADER_LINE ? `${line.slice(0, MAX_HEADER_LINE)} …` : line));
  return cut.join('\n').trimEnd();
}

function heapOf(lines: readonly string[]): string {
  const heap = lines.filter(isHeapLine).map((line) => line.trim());
  return ['--- Java heap ---', ...(heap.length > 0 ? heap : ['(not in the dump)'])].join('\n');
}

function shortened(thread: readonly string[]): string {
  // The header counts as one of the 70 lines: a thread of 75 ends with "5 more lines".
  const left = thread.length - MAX_THREAD_LINES;
  return [...thread.slice(0, MAX_THREAD_LINES), ...(left > 0 ? [`  … ${left} more lines`] : [])].join('\n');
}
