/** "F/W1AW/P": the letters and figures around a figure, with what may stand before and behind them. */
const CALL_SHAPE = /^(?:[A-Z0-9]{1,4}\/)?[A-Z0-9]{1,3}\d[A-Z]{1,4}(?:\/[A-Z0-9]{1,4})?$/;
/** The figure of a callsign with its suffix. */
const SUFFIX = /\d[A-Z]{1,4}(?=\/|$)/;

/** The station that a text in Morse code comes from: the one after "DE", else the one that is named most often. */
export function callsignFromCw(text: string): string | undefined {
  const words = text.toUpperCase().split(/\s+/).filter(Boolean);
  const from = words.indexOf('DE');
  const sender = from < 0 ? undefined : callIn(words[from + 1] ?? '');
  if (sender) return sender;
  const counts = new Map<string, number>();
  for (const word of words) {
    const call = callIn(word);
    if (call) counts.set(call, (counts.get(call) ?? 0) + 1);
  }
  const most = Math.max(...counts.values());
  return [...counts].find(([, count]) => count === most)?.[0];
}

/** Decoders often miss the gap after "DE". */
function callIn(word: string): string | undefined {
  const afterDe = word.startsWith('DE') ? word.slice(2) : '';
  return [afterDe, word].find(isCall);
}

/** Figures alone before the suffix are a report or a serial number. */
function isCall(word: string): boolean {
  return CALL_SHAPE.test(word) && /[A-Z]/.test(word.slice(0, word.search(SUFFIX)));
}
