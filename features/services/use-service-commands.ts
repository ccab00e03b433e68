import { useRef, useState } from 'react';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { captureCrash } from '../../foundation/reports/crash-reports';
import { useOneAction } from '../../ui';
import { commandRequestsAck, findCommand, renderCommand } from './command-text';
import type { ServiceManifest } from './manifest';

type Values = Readonly<Record<string, string>>;

/** What a service's own screen sends: commands of its directory entry, one at a time. */
interface ServiceCommands {
  /** The one that is being handed to the station. */
  readonly sending: string | null;
  readonly problem: string | null;
  /** What would be sent; empty where the operator's directory lacks the command. */
  textOf(id: string, values?: Values): string;
  send(id: string, values?: Values): void;
}

interface CommandProblems {
  /** For values that make no message and don't say why. */
  readonly refused: string;
  readonly notSent: string;
}

export function useServiceCommands(manifest: ServiceManifest, problems: CommandProblems): ServiceCommands {
  const sendCommand = useSendCommand();
  const { busy, run } = useOneAction<string>();
  const [problem, setProblem] = useState<string | null>(null);
  return {
    sending: busy,
    problem,
    textOf: (id, values) => commandText(manifest, id, values),
    send: (id, values = {}) =>
      detached(
        'service.send',
        run(id, async () => {
          setProblem(null);
          setProblem(await sendCommand(manifest, { id, values }, problems));
        }),
      ),
  };
}

/** A command of a service with what its fields hold. */
interface FilledCommand {
  readonly id: string;
  readonly values?: Values;
  /** In the form that the bot answers for programs to read, where it has one. */
  readonly machine?: boolean;
}

/** Until the conversation shows a command, its button is there to be pressed: a double click would send it twice. */
const SAME_PRESS_MS = 1000;

/** Hands a command to the station. Answers what was wrong with it, or null. */
export function useSendCommand() {
  const toStation = useEngineValue((engine) => engine.send);
  const last = useRef({ sent: '', until: 0 });
  return async (
    manifest: ServiceManifest,
    filled: FilledCommand,
    problems: CommandProblems,
  ): Promise<string | null> => {
    const command = findCommand(manifest, filled.id);
    if (!command) return null;
    const { ok, text, errors } = renderCommand(command, filled.values ?? {}, filled);
    if (!ok) return errors[0]?.message || problems.refused;
    const sent = `${manifest.callsign} ${text}`;
    if (last.current.sent === sent && performance.now() < last.current.until) return null;
    last.current = { sent, until: Number.POSITIVE_INFINITY };
    try {
      await toStation(manifest.callsign, text, { requestAck: commandRequestsAck(command) });
      last.current = { sent, until: performance.now() + SAME_PRESS_MS };
      return null;
    } catch (error) {
      last.current = { sent, until: 0 };
      captureCrash(error, 'nonfatal', { where: `service.${manifest.id}` });
      return problems.notSent;
    }
  };
}

/** What would be sent; empty where the operator's directory lacks the command. */
export function commandText(manifest: ServiceManifest, id: string, values: Values = {}): string {
  const command = findCommand(manifest, id);
  return command ? renderCommand(command, values).text : '';
}
