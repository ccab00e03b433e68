import { CommandButton, type CommandButtonProps } from '../services/command-button';

/** One of several in a row. */
export function SmallButton(props: CommandButtonProps) {
  return <CommandButton {...props} style={[{ minHeight: 36, paddingHorizontal: 12 }, props.style]} />;
}

/** Holds them; what doesn't fit goes into the next line. */
export const BUTTON_ROW = { flexDirection: 'row', flexWrap: 'wrap', gap: 8 } as const;
