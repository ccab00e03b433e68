import { useEffect, useRef } from 'react';

const CAR_PUSH_DELAY_MS = 750;

/**
 * Sends data to the car as JSON text: a while after it has changed, as it is then, and never the same text again. Each
 * change of the map would cost the display a redraw.
 */
export function usePushed(data: unknown, push: (text: string) => void): void {
  const newest = useRef({ data, push });
  const pushed = useRef<string | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout> | null>(null);
  useEffect(() => {
    newest.current = { data, push };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: a change of the data is what starts the wait
  useEffect(() => {
    timer.current ??= setTimeout(() => {
      timer.current = null;
      const text = JSON.stringify(newest.current.data);
      if (text === pushed.current) return;
      pushed.current = text;
      newest.current.push(text);
    }, CAR_PUSH_DELAY_MS);
  }, [data]);
  useEffect(
    () => () => {
      if (timer.current !== null) clearTimeout(timer.current);
      timer.current = null;
    },
    [],
  );
}
