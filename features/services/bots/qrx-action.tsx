/*
 * Draws the controls for one QRX command: a button, the text that goes out, and what became of the
 * last sending. The components hold no state of their own; what is armed or being sent lives in
 * the commands object that the caller passes in, and a press goes back to it. QrxAction stacks all
 * three, while the button and the status can also be placed apart.
 */
import type { StyleProp, ViewStyle } from 'react-native';
import { CommandPreview } from '../../delivery/command-preview';
import { SendStatus } from '../../delivery/send-status';
import { CommandButton } from '../command-button';
import type { QrxCommand, QrxCommands } from './use-qrx-commands';

interface QrxButtonProps {
  readonly commands: QrxCommands;
  readonly command: QrxCommand;
  readonly label: string;
  /** Asks for the second press. */
  readonly armedLabel?: string;
  readonly main?: boolean;
  readonly disabled?: boolean;
  readonly style?: StyleProp<ViewStyle>;
}

export function QrxButton(props: QrxButtonProps) {
  // The default of armedLabel reads label, so label has to be taken out first.
  const { commands, command, label, armedLabel = label, main = false, disabled = false, style } = props;
  // Both name a command out of the whole set: while "inbox" is sending, only its button shows
  // that, but the others are disabled too.
  const { sending, armed, press } = commands;
  const isArmed = armed === command;
  return (
    <CommandButton
      tone={isArmed ? 'danger' : main ? 'main' : 'normal'}
      label={isArmed ? armedLabel : label}
      sending={sending === command}
      disabled={disabled || sending !== null}
      style={style}
      onPress={() => press(command)}
    />
  );
}

/** What has become of the command since it was sent last. */
export function QrxStatus({ commands, command }: Pick<QrxButtonProps, 'commands' | 'command'>) {
  return <SendStatus message={commands.sent(command)} label={commands.textOf(command)} />;
}

/** A command with all that there is to say about it. */
export function QrxAction(props: QrxButtonProps) {
  const { commands, command } = props;
  return (
    <>
      <QrxButton {...props} />
      <CommandPreview addressee={commands.addressee} text={commands.textOf(command)} />
      <QrxStatus commands={commands} command={command} />
    </>
  );
}
