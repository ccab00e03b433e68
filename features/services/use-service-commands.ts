import { useState } from 'react';
import type { ServiceManifest } from '../../engine/features/services';
import { useEngineValue } from '../../engine/use-engine';
import { captureCrash } from '../../foundation/crash-reports';
import { detached } from '../../foundation/detached';
import { useOneAction } from '../../ui';
import { commandRequestsAck, findCommand, renderCommand } from './command-text';

type Values = Readonly<Record<string, string>>;

/** What a service's own screen sends: commands of its directory entry, one at a time. */
export interface ServiceCommands {
  /** The one that is being handed to the station. */
  readonly sending: string | null;
  readonly problem: string | null;
  /** What would be sent; empty where the operator's directory lacks the command. */
  textOf(id: string, values?: Values): string;
  send(id: string, values?: Values): void;
}

export interface CommandProblems {
  /** For values that make no message and don't say why. */
  readonly refused: string;
  readonly notSent: string;
}

export function useServiceCommands(manifest: ServiceManifest, problems: CommandProblems): ServiceCommands {
  const toStation = useEngineValue((engine) => engine.send);
  const { busy, run } = useOneAction<string>();
  const [problem, setProblem] = useState<string | null>(null);

  async function send(id: string, values: Values): Promise<void> {
    const command = findCommand(manifest, id);
    if (!command || busy !== null) return;
    const { ok, text, errors } = renderCommand(command, values);
    setProblem(ok ? null : errors[0]?.message || problems.refused);
    if (!ok) return;
    await run(id, async () => {
      try {
        await toStation(manifest.callsign, text, { requestAck: commandRequestsAck(command) });
      } catch (error) {
        setProblem(problems.notSent);
        captureCrash(error, 'nonfatal', { where: `service.${manifest.id}` });
      }
    });
  }

  return {
    sending: busy,
    problem,
    textOf(id, values = {}) {
      const command = findCommand(manifest, id);
      return command ? renderCommand(command, values).text : '';
    },
    send: (id, values = {}) => detached('service.send', send(id, values)),
  };
}
