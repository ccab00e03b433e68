/*
 * Polls the engine's packet log from a React effect. Each look searches for our own packet until
 * one is found, then reads its copies, and stores both as one state value. A change of time, line
 * or engine function starts over from nothing.
 */
import { useEffect, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { timeOfDay } from '../../foundation/time/timing';
import type { PacketCopy, StoredPacket } from '../../storage';

const ECHO_POLL_MS = 3_000;
const ECHO_WINDOW_MS = 120_000;
const PACKETS_READ = 20;

interface SentLine {
  readonly at: number;
  /** In wire text. */
  readonly line: string;
}

interface HeardBack {
  readonly logged: StoredPacket | null;
  readonly copies: readonly PacketCopy[];
}

const NOTHING_YET: HeardBack = { logged: null, copies: [] };

/** Finds a packet that was just sent in the log, and for two minutes who repeated it. */
export function useSentPacket({ at, line }: SentLine): HeardBack {
  const listPackets = useEngineValue((engine) => engine.listPackets);
  const copiesOf = useEngineValue((engine) => engine.copiesOf);
  const [found, setFound] = useState(NOTHING_YET);

  useEffect(() => {
    setFound(NOTHING_YET);
    // Of "N1CALL>APRS,WIDE1-1:hello" the source is "N1CALL", and the words to compare are
    // ":hello".
    const source = line.split('>', 1)[0];
    // The path may be another one on the link.
    const words = line.slice(line.indexOf(':'));
    let wanted = true;
    let logged: StoredPacket | null = null;

    async function look() {
      if (!logged) {
        // Begins a second early, so that a packet logged with a slightly earlier time than `at` is
        // still found.
        const packets = await listPackets({ source, since: at - 1000, limit: PACKETS_READ });
        logged = packets.find(({ sentByUs, raw }) => sentByUs && raw.slice(raw.indexOf(':')) === words) ?? null;
      }
      const copies = logged ? await copiesOf(logged.id) : [];
      // A look that answers after the cleanup must not overwrite what belongs to the next line.
      if (wanted) setFound({ logged, copies });
    }

    const timer = setInterval(() => {
      if (timeOfDay() - at > ECHO_WINDOW_MS) clearInterval(timer);
      else detached('composer.echo', look());
    }, ECHO_POLL_MS);
    detached('composer.echo', look());
    return () => {
      wanted = false;
      clearInterval(timer);
    };
  }, [at, line, listPackets, copiesOf]);
  return found;
}
