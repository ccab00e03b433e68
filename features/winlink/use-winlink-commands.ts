import { useState } from 'react';
import type { SendOptions } from '../../engine/app-engine';
import { useEngineValue } from '../../engine/use-engine';
import { detached } from '../../foundation/detached';
import { useT } from '../../foundation/locale/i18n-provider';
import { captureCrash } from '../../foundation/reports/crash-reports';
import { useOneAction } from '../../ui';
import { commandRequestsAck, findCommand, renderCommand } from '../services/command-text';
import type { ServiceManifest } from '../services/manifest';
import { commandText } from '../services/use-service-commands';

type Values = Readonly<Record<string, string>>;

/** Single messages to the Winlink bot. One is sent at a time. */
export interface WinlinkCommands {
  /** The one that is being handed to the station. */
  readonly sending: string | null;
  readonly problem: string | null;
  say(problem: string | null): void;
  /** Null, with the problem said, when the values make no message. */
  render(id: string, values?: Values): string | null;
  /** What would be sent, as far as it goes. */
  textOf(id: string, values?: Values): string;
  send(id: string, values?: Values, options?: SendingOptions): void;
  /** Sends a text as it is. */
  sendText(text: string, options: SendingOptions & { readonly as: string }): void;
}

interface SendingOptions {
  /** What `sending` calls it, where the command's id doesn't tell it from others. */
  readonly as?: string;
  /** Called when the station has taken it. */
  readonly onSent?: () => void;
}

export function useWinlinkCommands(manifest: ServiceManifest, address: string): WinlinkCommands {
  const t = useT();
  const toStation = useEngineValue((engine) => engine.send);
  const { busy, run } = useOneAction<string>();
  const [problem, setProblem] = useState<string | null>(null);

  function hand(text: string, as: string, onSent?: () => void, options?: SendOptions): void {
    const sent = run(as, async () => {
      setProblem(null);
      try {
        await toStation(address, text, options);
        onSent?.();
      } catch (error) {
        setProblem(t('winlink.problem.sendFailed'));
        captureCrash(error, 'nonfatal', { where: 'winlink.send' });
      }
    });
    detached('winlink.send', sent);
  }

  function render(id: string, values: Values = {}): string | null {
    const command = findCommand(manifest, id);
    const rendered = command && renderCommand(command, values);
    if (rendered?.ok) return rendered.text;
    setProblem(rendered?.errors[0]?.message || t('winlink.problem.commandFailed'));
    return null;
  }

  return {
    sending: busy,
    problem,
    say: setProblem,
    render,
    textOf: (id, values) => commandText(manifest, id, values),
    send(id, values, { as = id, onSent } = {}) {
      const text = busy === null ? render(id, values) : null;
      if (text === null) return;
      hand(text, as, onSent, { requestAck: commandRequestsAck(findCommand(manifest, id)!) });
    },
    sendText: (text, { as, onSent }) => hand(text, as, onSent),
  };
}
