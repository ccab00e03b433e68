/** What the app looked like, in one line that the system keeps for the case that the process ends. */
export interface StateSummary {
  readonly screen: string | null;
  /**
   * In milliseconds, like writtenAt. parseStateSummary refuses a summary in which this is not a
   * positive number.
   */
  readonly launchedAt: number;
  /**
   * Null when the summary doesn't tell, as in the older form.
   */
  readonly writtenAt: number | null;
  readonly load: ProcessLoad | null;
}

export interface ProcessLoad {
  readonly nativeHeapMb: number | null;
  readonly javaHeapMb: number | null;
  readonly stations: number | null;
  readonly objects: number | null;
  readonly radioConnected: boolean | null;
}

/** How much a value may change before it is worth telling. */
const LOAD_THRESHOLDS = { nativeHeapMb: 32, javaHeapMb: 16, count: 100 } as const;

/**
 * Compares with the load that was told last, or null if there was none. A changed radio connection
 * counts at once, the numbers only from their thresholds on.
 */
export function loadMoved(before: ProcessLoad | null, now: ProcessLoad): boolean {
  if (!before || before.radioConnected !== now.radioConnected) return true;
  const moved = (key: 'nativeHeapMb' | 'javaHeapMb' | 'stations' | 'objects', threshold: number) => {
    const [from, to] = [before[key], now[key]];
    // A value that appears or disappears has moved; two unknown ones have not.
    return from === null || to === null ? from !== to : Math.abs(to - from) >= threshold;
  };
  // A tenth of the earlier count, but at least 100: 300 stations must change by 100, 2500 by 250.
  const countThreshold = (count: number | null) => Math.max(LOAD_THRESHOLDS.count, Math.round((count ?? 0) / 10));
  return (
    moved('nativeHeapMb', LOAD_THRESHOLDS.nativeHeapMb) ||
    moved('javaHeapMb', LOAD_THRESHOLDS.javaHeapMb) ||
    moved('stations', countThreshold(before.stations)) ||
    moved('objects', countThreshold(before.objects))
  );
}

/** The largest number in a summary. */
const MOST = 999_999;

/** "2|launched|seconds since|native MB|managed MB|stations|objects|radio|screen" */
export function encodeStateSummary({ screen, launchedAt, writtenAt, load }: StateSummary): string {
  // Stored as a distance from the launch, which keeps the field short. A clock that was set back
  // gives 0 and not a negative number.
  const seconds = writtenAt === null ? null : Math.max(0, (writtenAt - launchedAt) / 1000);
  const numbers = [seconds, load?.nativeHeapMb, load?.javaHeapMb, load?.stations, load?.objects].map(asField);
  const radio = load?.radioConnected ?? null;
  // The screen has to stay last, because it is the one field that may itself contain the
  // separator.
  return ['2', launchedAt, ...numbers, radio === null ? '' : Number(radio), screen ?? ''].join('|');
}

/**
 * Unknown, negative and non-finite values become an empty field, which is read back as null.
 * Larger ones are capped.
 */
function asField(value: number | null | undefined): string {
  const isWritten = typeof value === 'number' && Number.isFinite(value) && value >= 0;
  return isWritten ? String(Math.min(MOST, Math.round(value))) : '';
}

/** Also reads the form of earlier versions: "1|launched|screen". */
export function parseStateSummary(text: string | null): StateSummary | null {
  // A null text leaves form undefined and launchedAt NaN, and is refused below.
  const [form, launched, ...rest] = text?.split('|') ?? [];
  const launchedAt = Number(launched);
  if ((form !== '1' && form !== '2') || !Number.isFinite(launchedAt) || launchedAt <= 0) return null;
  if (form === '1') return { screen: rest[0]?.trim() || null, launchedAt, writtenAt: null, load: null };
  // An empty or malformed field becomes null without spoiling the others.
  const numbers = rest.slice(0, 5).map((field) => (/^\d{1,9}$/.test(field) ? Number(field) : null));
  // The defaults serve a text that was cut short and has fewer than five numbers.
  const [seconds = null, nativeHeapMb = null, javaHeapMb = null, stations = null, objects = null] = numbers;
  const radioConnected = rest[5] === '1' ? true : rest[5] === '0' ? false : null;
  return {
    screen: rest.slice(6).join('|').trim() || null,
    launchedAt,
    writtenAt: seconds === null ? null : launchedAt + seconds * 1000,
    load: { nativeHeapMb, javaHeapMb, stations, objects, radioConnected },
  };
}
