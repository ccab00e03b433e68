import { useT } from '../../../foundation/locale/i18n-provider';
import type { Message } from '../../../storage';
import { usePassingState } from '../../../ui';
import { lastSent, lastSentText } from '../sent-commands';
import { useServiceCommands } from '../use-service-commands';
import type { BotProps } from './bot-screen';

/** The ids of the commands in the directory. */
export type QrxCommand = 'reg' | 'inbox' | 'relayall' | 'read' | 'next' | 'relay' | 'delete' | 'clear' | 'unreg';

/** What they delete can't be had back: they take a second press. */
const TWO_PRESSES: ReadonlySet<QrxCommand> = new Set(['clear', 'unreg']);
/** Both begin with the same word. */
const KNOWN_BY_WHOLE_TEXT: ReadonlySet<QrxCommand> = new Set(['relay', 'relayall']);

const ARMED_MS = 4000;

export interface QrxCommands {
  readonly addressee: string;
  readonly sending: string | null;
  readonly problem: string | null;
  /** The command that the next press sends. */
  readonly armed: QrxCommand | null;
  press(command: QrxCommand): void;
  textOf(command: QrxCommand): string;
  /** The last time that it was sent. */
  sent(command: QrxCommand): Message | null;
}

export function useQrxCommands({ manifest, messages }: BotProps): QrxCommands {
  const t = useT();
  const { sending, problem, textOf, send } = useServiceCommands(manifest, {
    refused: t('qrx.problem.commandFailed'),
    notSent: t('qrx.problem.sendFailed'),
  });
  const [armed, setArmed] = usePassingState<QrxCommand>(ARMED_MS);

  return {
    addressee: manifest.callsign,
    sending,
    problem,
    armed,
    press(command) {
      if (TWO_PRESSES.has(command) && armed !== command) {
        setArmed(command);
        return;
      }
      setArmed(null);
      send(command);
    },
    textOf,
    sent(command) {
      const text = textOf(command);
      return KNOWN_BY_WHOLE_TEXT.has(command) ? lastSentText(messages, text) : lastSent(messages, text);
    },
  };
}
