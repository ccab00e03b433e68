/** The file by which a Linux desktop starts something, with more lines where it has to know more of it. */
export function desktopEntry(command: readonly string[], ...lines: readonly string[]): string {
  const [program = ''] = command;
  // Nobody is offered what has been deleted since.
  const start = [`Exec=${commandLine(command)}`, `TryExec=${asValue(program)}`];
  return ['[Desktop Entry]', 'Type=Application', 'Name=Quilvane', ...start, ...lines, ''].join('\n');
}

export function commandLine(command: readonly string[]): string {
  // Twice escaped: as an argument between quotation marks, then as a value of the file.
  return asValue(command.map((word) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`).join(' '));
}

export function asValue(text: string): string {
  return text.replaceAll('\\', '\\\\').replaceAll('\n', '\\n');
}
