/** A file by which Linux desktops start something. The lines come before the command. */
export function desktopEntry(command: readonly string[], ...lines: readonly string[]): string {
  return ['[Desktop Entry]', 'Type=Application', 'Name=Quilvane', ...lines, `Exec=${commandLine(command)}`, ''].join(
    '\n',
  );
}

export function commandLine(command: readonly string[]): string {
  // Twice escaped: as an argument between quotation marks, then as a value of the file.
  const quoted = command.map((word) => `"${word.replace(/["`$\\]/g, '\\$&').replaceAll('%', '%%')}"`).join(' ');
  return asValue(quoted);
}

export function asValue(text: string): string {
  return text.replaceAll('\\', '\\\\').replaceAll('\n', '\\n');
}
