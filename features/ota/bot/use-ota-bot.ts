import { useState } from 'react';
import { Keyboard } from 'react-native';
import { useT } from '../../../foundation/locale/i18n-provider';
import type { Message } from '../../../storage';
import { useOneAction } from '../../../ui';
import { findCommand, renderCommand } from '../../services/command-text';
import type { ServiceManifest } from '../../services/manifest';
import { useSendCommand } from '../../services/use-service-commands';
import { useService } from '../../services/use-services';
import { useThreadMessages } from '../../threads/thread-messages';

/** The programme's bot in the directory of services. */
export const OTA_SERVICE = 'quorvik';

export function useOtaManifest(): ServiceManifest | null {
  return useService(OTA_SERVICE);
}

export interface OtaBot {
  readonly manifest: ServiceManifest;
  readonly threadId: string;
  /** The conversation with the bot, oldest first. All that is known without the programme's site is read from there. */
  readonly messages: readonly Message[];
  readonly commands: OtaCommands;
}

type Values = Readonly<Record<string, string>>;

export interface OtaCommands {
  /** The key of the command that is being handed to the station. */
  readonly busy: string | null;
  readonly problem: string | null;
  /** What would be sent; empty where the operator's directory lacks the command. */
  textOf(id: string, values?: Values): string;
  /** Whether the station has taken it. */
  send(id: string, values?: Values): Promise<boolean>;
  /** The same, but false while another command is being sent this way. */
  runCommand(key: string, id: string, values?: Values): Promise<boolean>;
}

/** An op lasts up to two hours and its summary stands for one more. In a busy one, HOST soon lies far back. */
const WHOLE_MS = 11_000_000;

export function useOtaBot(manifest: ServiceManifest): OtaBot {
  const threadId = `service:${manifest.callsign}`;
  return { manifest, threadId, messages: useThreadMessages(threadId, WHOLE_MS), commands: useOtaCommands(manifest) };
}

function useOtaCommands(manifest: ServiceManifest): OtaCommands {
  const t = useT();
  const sendCommand = useSendCommand();
  const { busy, run } = useOneAction<string>();
  const [problem, setProblem] = useState<string | null>(null);

  async function send(id: string, values: Values = {}): Promise<boolean> {
    const command = findCommand(manifest, id);
    if (!command) return false;
    const name = { command: command.label };
    const found = await sendCommand(
      manifest,
      { id, values, machine: true },
      { refused: t('command.notBuiltNamed', name), notSent: t('ota.commandNotSent', name) },
    );
    setProblem(found);
    return found === null;
  }

  return {
    busy,
    problem,
    textOf(id, values = {}) {
      const command = findCommand(manifest, id);
      return command ? renderCommand(command, values, { machine: true }).text : '';
    },
    send,
    async runCommand(key, id, values) {
      let taken = false;
      Keyboard.dismiss();
      await run(key, async () => {
        taken = await send(id, values);
      });
      return taken;
    },
  };
}
